import { getJson } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { listProjects } from '#lib/organisation/project-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { MeetingTags } from './settings/meeting-tags.svelte.ts';
import { ProcessingChoice } from './settings/processing-choice.svelte.ts';
import { sources, type SourceId } from './sources.ts';

/** The choices for a meeting that is about to be made, and how far they have come. */
export class NewMeeting {
	/** 1 the source, 2 the settings, 3 the source's own work */
	step = $state(1);
	/** A step that would lose something is asked before it is left, and goes on when it agrees. */
	askFirst?: (goOn: () => void) => void;
	source = $state<SourceId>();
	isTeam = $state(false);
	selectedTeam = $state('');
	selectedProjectId = $state('');
	/** Whether an online meeting is being set up, above the settings */
	isSettingUp = $state(false);

	readonly tags = new MeetingTags();
	readonly processing = new ProcessingChoice();
	readonly teams = new Latest(async () => listIn<Team>(await getJson('/api/v1/teams/')));
	readonly projects = new Latest(() => listProjects());

	/** Both are undefined when there is none */
	readonly teamId = $derived((this.isTeam && this.selectedTeam) || undefined);
	readonly projectId = $derived(Number(this.selectedProjectId) || undefined);

	/** Where the meeting belongs, as an upload says it. */
	readonly place = $derived({
		meeting_type: this.teamId ? 'team' : 'private',
		team_id: this.teamId,
		project_id: this.projectId
	});

	constructor(projectId = '') {
		if (/^\d+$/.test(projectId)) this.selectedProjectId = projectId;
	}

	load() {
		void this.teams.load();
		void this.projects.load();
		void this.processing.load();
	}

	chooseSource(id: SourceId) {
		this.source = id;
		this.step = 2;
	}

	/** Goes straight to the work of a source, where something may wait. */
	openSource(id: string | null) {
		const source = sources.find((one) => one.id === id && id !== 'record-online');
		if (!source) return;
		this.source = source.id;
		this.step = 3;
	}

	stepBack(step: number) {
		const goOn = () => (this.step = step);
		if (this.askFirst) this.askFirst(goOn);
		else goOn();
	}

	chooseVisibility(isTeam: boolean) {
		this.isTeam = isTeam;
		if (!isTeam) this.selectedTeam = '';
	}

	chooseTeam(id: string) {
		this.selectedTeam = id;
		this.isTeam = !!id;
	}

	startProcess() {
		if (this.source === 'record-online') this.isSettingUp = true;
		else this.step = 3;
	}
}
