import type { Component } from 'svelte';

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any component can be hosted
type Hosted = Record<string, any>;

type Dialog = { component?: Component<Hosted>; props: Hosted; onClose: () => void };

class ModalStore {
	#isOpen = $state(false);
	#dialog = $state.raw<Dialog>({ props: {}, onClose: () => {} });

	get isOpen() {
		return this.#isOpen;
	}

	/** What is shown, or was shown last; a new object for each opening */
	get dialog() {
		return this.#dialog;
	}

	openModal = <Props extends Hosted>(
		component: Component<Props>,
		props = {} as Omit<Props, 'closeModal'>,
		onClose = () => {}
	) => {
		this.#dialog = { component: component as Component<Hosted>, props, onClose };
		this.#isOpen = true;
	};

	closeModal = () => {
		if (!this.#isOpen) return;
		try {
			this.#dialog.onClose();
		} finally {
			this.#isOpen = false;
		}
	};
}

/** The one dialog that code opens from anywhere; the component in it also gets `closeModal`. */
export const modalStore = new ModalStore();
export const { openModal, closeModal } = modalStore;
