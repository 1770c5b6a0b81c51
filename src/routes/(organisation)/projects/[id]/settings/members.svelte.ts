import { messageOf } from '#lib/api/refusal.ts';
import { logged } from '#lib/api/failures.ts';
import {
	addProjectMember,
	removeProjectMember,
	updateProjectMember
} from '#lib/organisation/project-requests.ts';
import type { ProjectMember, ProjectRole } from '#lib/organisation/project.ts';
import type { KnownAccess } from '../known-access.svelte.ts';

const memberRequests = { addProjectMember, removeProjectMember, updateProjectMember };

export const memberName = ({
	username,
	email,
	user_id
}: Pick<ProjectMember, 'username' | 'email' | 'user_id'>) => username || email || `User ${user_id}`;

export const roleOptions: { value: ProjectRole; label: string }[] = [
	{ value: 'viewer', label: 'Viewer' },
	{ value: 'editor', label: 'Editor' }
];

export const isAddress = (text: string) => /^\S+@\S+\.\S+$/.test(text);

/** The people who are given access one by one. One change is made at a time. */
export class Members {
	busy = $state(false);
	/** What the last change failed with */
	error = $state('');
	/** Whose removal waits for an answer */
	leaving = $state.raw<ProjectMember>();
	email = $state('');
	role = $state<ProjectRole>('viewer');
	#projectId: number;
	#access: KnownAccess;
	#requests: typeof memberRequests;

	constructor(projectId: number, access: KnownAccess, requests = memberRequests) {
		this.#projectId = projectId;
		this.#access = access;
		this.#requests = requests;
	}

	add = () => {
		const email = this.email.trim();
		if (!email) return;
		if (!isAddress(email)) {
			this.error = 'Enter an email address.';
			return;
		}
		return this.#change('adding member', 'Failed to add member', async () => {
			await this.#requests.addProjectMember(this.#projectId, email, this.role);
			this.email = '';
			this.role = 'viewer';
		});
	};

	setRole = ({ user_id }: ProjectMember, role: ProjectRole) =>
		this.#change('updating member role', 'Failed to update member role', () =>
			this.#requests.updateProjectMember(this.#projectId, user_id, role)
		);

	remove = async () => {
		const { user_id } = this.leaving!;
		await this.#change('removing member', 'Failed to remove member', async () => {
			await this.#requests.removeProjectMember(this.#projectId, user_id);
			this.leaving = undefined;
		});
	};

	async #change(doing: string, otherwise: string, request: () => Promise<unknown>) {
		if (this.busy) return;
		this.busy = true;
		this.error = '';
		try {
			await logged(doing, request());
		} catch (failure) {
			this.error = messageOf(failure, otherwise);
			this.leaving = undefined;
		}
		// After a failure too: it may have been done, with the answer lost on its way
		await this.#access.load();
		this.busy = false;
	}
}
