import { disablePush, enablePush, isPushAvailable, isPushSubscribed } from '#lib/push/push.ts';

type Push = {
	isPushAvailable: () => Promise<boolean>;
	isPushSubscribed: () => Promise<boolean>;
	enablePush: () => Promise<boolean>;
	disablePush: () => Promise<boolean>;
};

/** Whether push notifications reach this device. */
export class DevicePush {
	/** Undefined until the device has answered */
	available = $state<boolean>();
	subscribed = $state(false);
	toggling = $state(false);
	error = $state('');
	#push: Push;

	constructor(push: Push = { isPushAvailable, isPushSubscribed, enablePush, disablePush }) {
		this.#push = push;
	}

	async check() {
		try {
			const available = await this.#push.isPushAvailable();
			this.subscribed = available && (await this.#push.isPushSubscribed());
			this.available = available;
		} catch (error) {
			console.error('Error checking push notifications:', error);
			this.available = false;
		}
	}

	toggle = async () => {
		const wanted = !this.subscribed;
		this.toggling = true;
		this.error = '';
		try {
			if (await (wanted ? this.#push.enablePush() : this.#push.disablePush()))
				this.subscribed = wanted;
			else
				this.error = wanted
					? 'Could not turn notifications on. Your browser may have blocked them. Check its site permissions for Quillora.'
					: 'Could not turn notifications off on this device. Try again.';
		} catch (error) {
			console.error('Error toggling push notifications:', error);
			this.error = 'Something went wrong turning notifications on this device on or off.';
		}
		this.toggling = false;
	};
}

/** Phones of this maker know push only in an app on the home screen. */
export const needsHomeScreen = ({
	userAgent,
	standalone
}: {
	userAgent: string;
	standalone?: boolean;
}) => /iPad|iPhone|iPod/.test(userAgent) && standalone !== true;
