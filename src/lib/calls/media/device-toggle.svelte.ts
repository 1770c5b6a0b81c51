type SetEnabled = (enabled: boolean) => Promise<unknown>;

/** A microphone or camera that the user switches; a failure leaves it as it was and says so. */
class DeviceToggle {
	on = $state(false);
	busy = $state(false);
	error = $state<string | null>(null);
	#initial: boolean;
	#setEnabled: SetEnabled;
	#failures: { on: string; off: string };
	#turn = 0;

	constructor(initial: boolean, setEnabled: SetEnabled, failures: { on: string; off: string }) {
		this.on = this.#initial = initial;
		this.#setEnabled = setEnabled;
		this.#failures = failures;
	}

	/** A double tap switches once. */
	toggle = async (): Promise<void> => {
		if (this.busy) return;
		const wanted = !this.on;
		const turn = this.#turn;
		this.busy = true;
		this.error = null;
		let error: string | null = null;
		try {
			await this.#setEnabled(wanted);
		} catch (failure) {
			console.warn('[call] Could not switch a device:', failure);
			error = this.#failures[wanted ? 'on' : 'off'];
		}
		// Reset meanwhile: this was a device of an earlier call
		if (turn !== this.#turn) return;
		this.busy = false;
		this.error = error;
		if (!error) this.on = wanted;
	};

	/** Takes over how the device really is. */
	sync(on: boolean, error: string | null = null) {
		if (on === this.on && !error) return;
		this.on = on;
		this.error = error;
	}

	reset() {
		this.#turn++;
		this.on = this.#initial;
		this.busy = false;
		this.error = null;
	}
}

export class MicToggle extends DeviceToggle {
	get muted() {
		return !this.on;
	}
}

export const MUTE_FAILED = 'Could not mute. The other person can still hear you.';

export const createMicToggle = (setEnabled: SetEnabled) =>
	new MicToggle(true, setEnabled, {
		on: 'Could not unmute. The other person cannot hear you.',
		off: MUTE_FAILED
	});

export const createCameraToggle = (setEnabled: SetEnabled) =>
	new DeviceToggle(false, setEnabled, {
		on: 'Could not turn the camera on. They cannot see you.',
		off: 'Could not turn the camera off. They can still see you.'
	});

export type CameraToggle = ReturnType<typeof createCameraToggle>;
