type Answer = unknown | ((options: unknown) => unknown);

/**
 * Stands in for an Android phone in tests, below the real plug-in packages: it records their
 * calls, answers them from `answers` ("App.getInfo": a value or a function), and raises events.
 * Must be there before the first plug-in package loads. Browser tests send it to the page as text,
 * so it uses nothing from outside itself.
 */
export function installFakeShell(answers: Record<string, Answer> = {}) {
	const plugins = {
		App: ['getInfo', 'exitApp'],
		PushNotifications: [
			'checkPermissions',
			'requestPermissions',
			'createChannel',
			'register',
			'unregister',
			'removeAllDeliveredNotifications'
		],
		ShareReceiver: ['getPendingShare', 'uploadSharedFile', 'clearPendingShare'],
		StatusBar: ['setStyle', 'setBackgroundColor']
	};
	const calls: { name: string; options: unknown }[] = [];
	const listeners = new Map<string, { name: string; callback: (data: unknown) => void }>();
	let lastId = 0;

	const shell = {
		answers,
		calls,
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
		androidBridge: {},
		Capacitor: {
			isNativePlatform: () => true,
			getPlatform: () => 'android',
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
				const answer = shell.answers[name];
				return typeof answer === 'function' ? answer(options) : (answer ?? {});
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
