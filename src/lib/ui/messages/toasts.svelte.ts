export type ToastType = 'success' | 'error' | 'info';

export type Toast = {
	id: number;
	message: string;
	type: ToastType;
	/** Milliseconds until the toast goes by itself; 0 keeps it until it is dismissed */
	duration: number;
	/** Leads to what the message is about */
	link?: { href: string; label: string };
};

class ToastStore {
	#toasts = $state.raw<Toast[]>([]);
	#lastId = 0;

	/** Oldest first */
	get toasts() {
		return this.#toasts;
	}

	/** Shows a message and gives back its id, for `remove`. */
	add(message: string, type: ToastType = 'info', duration = 5000, link?: Toast['link']): number {
		const id = ++this.#lastId;
		this.#toasts = [...this.#toasts, { id, message, type, duration, link }];
		if (duration > 0) setTimeout(() => this.remove(id), duration);
		return id;
	}

	remove(id: number) {
		this.#toasts = this.#toasts.filter((toast) => toast.id !== id);
	}

	clear() {
		this.#toasts = [];
	}
}

export const toastStore = new ToastStore();
