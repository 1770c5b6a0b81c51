import { getJson } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { query } from '#lib/api/path.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { untried } from '#lib/meetings/intake/first-try.ts';
import { UNSENT_CHOICES } from '#lib/meetings/intake/hand-over.ts';
import { listProjects } from '#lib/organisation/project-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { MeetingTags } from './settings/meeting-tags.svelte.ts';
import { ProcessingChoice } from './settings/processing-choice.svelte.ts';
import { sources, type SourceId } from './sources.ts';

const nothingChosen = {
	isTeam: false,
	teamId: '',
	projectId: '',
	/** Empty for the usual one */
	template: '',
	tags: {} as Record<string, string[]>
};

type Address = { searchParams: Pick<URLSearchParams, 'get'> };

/** The choices for a meeting that is about to be made, and how far they have come. */
export class NewMeeting {
	/** 1 the source, 2 the settings, 3 the source's own work; the address has it */
	step = $state(1);
	source = $state<SourceId>();
	#project = '';
	#open: (address: string) => unknown;

	readonly chosen = new UnsentForm(UNSENT_CHOICES, nothingChosen);
	/** An online meeting is set up above the settings */
	readonly online = new UnsentForm('unsent_online_meeting', { name: '', tried: untried });
	readonly tags = new MeetingTags(this.chosen);
	readonly processing = new ProcessingChoice();
	readonly teams = new Latest(async () => listIn<Team>(await getJson('/api/v1/teams/')));
	readonly projects = new Latest(() => listProjects());

	/** Both are undefined when there is none */
	readonly teamId = $derived((this.chosen.fields.isTeam && this.chosen.fields.teamId) || undefined);
	readonly projectId = $derived(Number(this.chosen.fields.projectId) || undefined);

	/** Where the meeting belongs, as an upload says it. */
	readonly place = $derived({
		meeting_type: this.teamId ? 'team' : 'private',
		team_id: this.teamId,
		project_id: this.projectId
	});

	constructor(address: Address, open: (address: string) => unknown) {
		this.#open = open;
		this.follow(address);
		this.processing.select(this.chosen.fields.template);
	}

	load() {
		void this.teams.load();
		void this.projects.load();
		void this.processing.load();
	}

	/** Shows the step that the address names. Without one a source's own work opens, where something may wait. */
	follow({ searchParams }: Address) {
		const source = sources.find(({ id }) => id === searchParams.get('source'))?.id;
		const last = source === 'record-online' ? 2 : 3;
		this.source = source;
		this.step = source ? Math.min(Number(searchParams.get('step')) || last, last) : 1;
		const project = searchParams.get('project_id') ?? '';
		this.#project = /^\d+$/.test(project) ? project : '';
		// Another project's page begins anew
		this.chosen.edit({ ...nothingChosen, projectId: this.#project });
	}

	goToStep(step: number, source = this.source) {
		const project_id = this.#project || undefined;
		this.#open(`/new-meeting${query({ project_id, source, step })}`);
	}

	startAnew() {
		this.chosen.discard();
		this.#open('/new-meeting');
	}

	chooseVisibility(isTeam: boolean) {
		const { fields } = this.chosen;
		fields.isTeam = isTeam;
		if (!isTeam) fields.teamId = '';
	}

	chooseTeam(id: string) {
		const { fields } = this.chosen;
		fields.teamId = id;
		fields.isTeam = !!id;
	}

	chooseTemplate(id: string) {
		this.chosen.fields.template = id;
		this.processing.select(id);
	}

	startProcess() {
		if (this.source === 'record-online') this.online.open = true;
		else this.goToStep(3);
	}
}
