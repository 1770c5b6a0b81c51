type Answer = unknown | ((options: unknown) => unknown);

/**
 * Stands in for a phone in tests, below the real plug-in packages: it records their
 * calls, answers them from `answers` ("App.getInfo": a value or a function), and raises events.
 * The recorder works by itself, with its files in memory; `stopFromNotification` is its own button.
 * Must be there before the first plug-in package loads. Browser tests send it to the page as text,
 * so it uses nothing from outside itself.
 */
export function installFakeShell(
	answers: Record<string, Answer> = {},
	platform: 'android' | 'ios' = 'android'
) {
	const plugins = {
		App: ['getInfo', 'exitApp'],
		CallAudio: ['start', 'setSpeaker', 'stop'],
		CallKitVoip: ['attach', 'reportConnected', 'endCall'],
		CallRing: ['stopRing', 'consumePending'],
		PushNotifications: [
			'checkPermissions',
			'requestPermissions',
			'createChannel',
			'register',
			'unregister',
			'removeAllDeliveredNotifications'
		],
		AndroidAudioRecorder: [
			'startRecording',
			'stopRecording',
			'pauseRecording',
			'resumeRecording',
			'getAmplitude',
			'getStatus',
			'getCompletedResult',
			'listRecordings',
			'readRecordingChunk',
			'deleteRecording'
		],
		ShareReceiver: ['getPendingShare', 'uploadSharedFile', 'clearPendingShare'],
		StatusBar: ['setStyle', 'setBackgroundColor']
	};
	const calls: { name: string; options: unknown }[] = [];
	const listeners = new Map<string, { name: string; callback: (data: unknown) => void }>();
	let lastId = 0;

	const SIZE_BYTES = 20_000;
	const recordingAt = (path: string) => ({
		path,
		fileName: path,
		mimeType: 'audio/mp4',
		sizeBytes: SIZE_BYTES
	});
	const recorder = {
		files: [] as string[],
		status: { active: false } as { active: boolean; path?: string; paused?: boolean },
		stopFromNotification() {
			const { path } = recorder.status;
			if (!path) throw new Error('Nothing is recorded');
			recorder.status = { active: false };
			recorder.files.push(path);
			return recordingAt(path);
		}
	};
	const recorderAnswers: Record<string, (options: { path: string; length: number }) => unknown> = {
		startRecording() {
			const startedAt = Date.now();
			const path = `recording-${startedAt + lastId++}.m4a`;
			Object.assign(recorder.status, { active: true, path, startedAt, paused: false });
		},
		stopRecording: () => recorder.stopFromNotification(),
		pauseRecording: () => void (recorder.status.paused = true),
		resumeRecording: () => void (recorder.status.paused = false),
		getAmplitude: () => ({ amplitude: Math.random() * 32767 }),
		getStatus: () => ({ ...recorder.status }),
		getCompletedResult() {
			const path = recorder.files.at(-1);
			return path ? { hasResult: true, ...recordingAt(path) } : { hasResult: false };
		},
		listRecordings: () => ({ recordings: recorder.files.map(recordingAt) }),
		readRecordingChunk({ path, length }) {
			if (!recorder.files.includes(path)) throw new Error(`File ${path} does not exist`);
			return { bytesRead: length, data: btoa('~'.repeat(length)) };
		},
		deleteRecording: ({ path }) =>
			void (recorder.files = recorder.files.filter((file) => file !== path))
	};

	const shell = {
		answers,
		calls,
		recorder,
		callsOf: (name: string) =>
			calls.filter((call) => call.name === name).map((call) => call.options),
		isHeard: (name: string) => [...listeners.values()].some((listener) => listener.name === name),
		raise(name: string, data: unknown = {}) {
			for (const listener of [...listeners.values()])
				if (listener.name === name) listener.callback(data);
		},
		reset() {
			shell.answers = {};
			calls.length = 0;
			listeners.clear();
		}
	};

	Object.assign(globalThis, {
		...(platform === 'android'
			? { androidBridge: {} }
			: { webkit: { messageHandlers: { bridge: {} } } }),
		Capacitor: {
			isNativePlatform: () => true,
			getPlatform: () => platform,
			PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
				name,
				methods: [
					...methods.map((method) => ({ name: method, rtype: 'promise' })),
					{ name: 'addListener' },
					{ name: 'removeListener', rtype: 'promise' }
				]
			})),
			async nativePromise(plugin: string, method: string, options: { callbackId: string }) {
				if (method === 'removeListener') return void listeners.delete(options.callbackId);
				const name = `${plugin}.${method}`;
				calls.push({ name, options });
				const ownAnswer = plugin === 'AndroidAudioRecorder' && recorderAnswers[method];
				const answer = shell.answers[name] ?? ownAnswer;
				const given = typeof answer === 'function' ? answer(options) : answer;
				return given || {};
			},
			async nativeCallback(
				plugin: string,
				_method: string,
				{ eventName }: { eventName: string },
				callback: (data: unknown) => void
			) {
				const id = String(++lastId);
				listeners.set(id, { name: `${plugin}.${eventName}`, callback });
				return id;
			}
		}
	});
	return shell;
}
