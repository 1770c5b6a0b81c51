import { createData } from '#lib/api/create-data.ts';
import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { messageOf } from '#lib/api/refusal.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';

type Created = Pick<Meeting, 'id' | 'name'>;
type Place = { team_id?: string; project_id?: number };

const createMeeting = (name: string, { team_id, project_id }: Place) =>
	createData<Created>('/api/v1/meetings/', {
		name,
		status: 'awaiting_recording',
		team_id: team_id && Number(team_id),
		project_id
	});

const openLiveRoom = (id: number) => apiClient.post(path`/api/v1/meetings/${id}/live`);

/** A meeting that takes place in a live room of the app, from its name to its link. */
export class OnlineMeeting {
	name = $state('');
	creating = $state(false);
	error = $state('');
	/** Set once people can join */
	ready = $state.raw<Created>();

	/** Its room may have been refused; the next try for the same is for that meeting. */
	#begun?: { wish: string; meeting: Created };
	#create;
	#openRoom;

	constructor(create = createMeeting, openRoom: (id: number) => Promise<unknown> = openLiveRoom) {
		this.#create = create;
		this.#openRoom = openRoom;
	}

	async create(place: Place): Promise<void> {
		if (this.creating) return;
		const name = this.name.trim();
		if (!name) {
			this.error = 'Please enter a meeting name';
			return;
		}
		this.creating = true;
		this.error = '';
		try {
			const wish = JSON.stringify([name, place.team_id, place.project_id]);
			if (this.#begun?.wish !== wish)
				this.#begun = { wish, meeting: await this.#create(name, place) };
			const { meeting } = this.#begun;
			await this.#openRoom(meeting.id);
			this.ready = meeting;
		} catch (error) {
			console.error('Failed to create meeting:', error);
			this.error = messageOf(error, 'Failed to create meeting. Please try again.');
		} finally {
			this.creating = false;
		}
	}
}
