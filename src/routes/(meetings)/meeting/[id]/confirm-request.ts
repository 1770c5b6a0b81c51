/** A question that one dialog of the page asks for everybody. */
export type ConfirmRequest = {
	title: string;
	body: string;
	confirmLabel: string;
	danger?: boolean;
	/** Does the work, and says itself what became of it */
	run: () => Promise<void>;
};

export type AskConfirm = (request: ConfirmRequest) => void;
