/** One message in the side conversation of an atom's branch. */
export type BranchMessage = {
	role: 'user' | 'assistant';
	content: string;
	created_at?: string;
};

export type BranchMessageAnswer = { message: Pick<BranchMessage, 'role' | 'content'> };
