import { SvelteSet } from 'svelte/reactivity';
import { messageOf } from '../../api/refusal.ts';
import * as workRequests from './derived-work-requests.ts';
import type { DerivedTask, MeetingDerivedWork } from './derived-work-requests.ts';

/** What came of one meeting. It is asked for once somebody shows interest, and then kept. */
export class DerivedWork {
	#meetingId: number | string;
	#requests: typeof workRequests;
	#found = $state.raw<MeetingDerivedWork>();
	#loading = $state(false);
	#error = $state('');
	/** Tasks with a request under way */
	readonly #running = new SvelteSet<number>();

	constructor(meetingId: number | string, requests = workRequests) {
		this.#meetingId = meetingId;
		this.#requests = requests;
	}

	get found() {
		return this.#found;
	}
	get loading() {
		return this.#loading;
	}
	get error() {
		return this.#error;
	}

	isRunning = ({ id }: DerivedTask) => this.#running.has(id);

	load = async () => {
		if (this.#found || this.#loading) return;
		this.#loading = true;
		this.#error = '';
		try {
			this.#found = await this.#requests.fetchDerivedWork(this.#meetingId);
		} catch (error) {
			this.#error = messageOf(error, 'Unable to load related work');
		} finally {
			this.#loading = false;
		}
	};

	startAgent = (task: DerivedTask) =>
		this.#run(task, 'Agent could not start', async () => {
			await this.#requests.startAgent(task.id);
			this.#changeTasks((tasks) =>
				tasks.map((other) => (other.id === task.id ? { ...other, agent_started: true } : other))
			);
		});

	deleteTask = (task: DerivedTask) =>
		this.#run(task, 'Delete failed', async () => {
			await this.#requests.deleteTask(task.id);
			this.#changeTasks((tasks) => tasks.filter(({ id }) => id !== task.id));
			const total_count = Math.max(0, this.#found!.total_count - 1);
			this.#found = { ...this.#found!, total_count };
		});

	#changeTasks(change: (tasks: DerivedTask[]) => DerivedTask[]) {
		this.#found = { ...this.#found!, tasks: change(this.#found!.tasks ?? []) };
	}

	async #run(task: DerivedTask, otherwise: string, step: () => Promise<void>) {
		if (this.isRunning(task)) return;
		this.#running.add(task.id);
		this.#error = '';
		try {
			await step();
		} catch (error) {
			this.#error = messageOf(error, otherwise);
		} finally {
			this.#running.delete(task.id);
		}
	}
}
