import type { Meeting } from '#lib/meetings/meeting.ts';
import { MeetingExport } from '#lib/meetings/sharing/meeting-export.svelte.ts';
import { Playback } from '#lib/meetings/player/playback.svelte.ts';
import { ActionPointList } from './action-points/action-point-list.svelte.ts';
import { Analysis } from './analysis/analysis.svelte.ts';
import { ArtifactReruns } from './artifact-reruns.svelte.ts';
import type { ConfirmRequest } from './confirm-request.ts';
import { MeetingContracts } from './contracts/meeting-contracts.svelte.ts';
import { MeetingRemoval } from './meeting-removal.svelte.ts';
import { MinutesGeneration } from './minutes/minutes-generation.svelte.ts';
import { OpenMeeting } from './open-meeting.svelte.ts';
import { Reprocessing } from './reprocessing.svelte.ts';
import { MeetingDetails } from './settings/meeting-details.svelte.ts';
import { Recording } from './source/recording.svelte.ts';
import { TrackRecording } from './source/track-recording.svelte.ts';
import { Transcript } from './source/transcript/transcript.svelte.ts';
import { SummaryEditor } from './summary/summary-editor.svelte.ts';

export const tabs = [
	'source',
	'summary',
	'impact',
	'action points',
	'decisions',
	'minutes',
	'notes',
	'settings'
] as const;

export type Tab = (typeof tabs)[number];

/** What one meeting's page consists of. It lives as long as the page, so tabs may come and go. */
export class MeetingPage {
	/** The contracts are reached from the quick actions */
	tab = $state<Tab | 'contracts'>('source');
	/** What the page's dialog asks at the moment */
	confirming = $state.raw<ConfirmRequest>();

	/** Whether the dialog with the link is open */
	sharing = $state(false);
	readonly exporting: MeetingExport;

	readonly meeting: OpenMeeting;
	readonly details: MeetingDetails;
	readonly transcript: Transcript;
	readonly recording: Recording;
	readonly tracks: TrackRecording;
	readonly playback = new Playback(() => (this.tab = 'source'));
	readonly summary: SummaryEditor;
	readonly actionPoints: ActionPointList;
	readonly analysis: Analysis;
	readonly minutes: MinutesGeneration;
	readonly reruns: ArtifactReruns;
	readonly reprocessing: Reprocessing;
	readonly contracts: MeetingContracts;
	readonly removal: MeetingRemoval;

	constructor(id: string, record: Meeting) {
		const meeting = new OpenMeeting(id, record, { loadContent: this.#loadContent });
		this.meeting = meeting;
		this.exporting = new MeetingExport(id);
		this.details = new MeetingDetails(meeting);
		this.transcript = new Transcript(id);
		this.recording = new Recording(meeting);
		this.tracks = new TrackRecording(meeting);
		this.summary = new SummaryEditor(meeting);
		this.actionPoints = new ActionPointList(meeting, (request) => (this.confirming = request));
		this.analysis = new Analysis(meeting);
		this.minutes = new MinutesGeneration(meeting);
		this.reruns = new ArtifactReruns(meeting, { loadActionPoints: this.actionPoints.load });
		this.reprocessing = new Reprocessing(meeting);
		this.contracts = new MeetingContracts(meeting);
		this.removal = new MeetingRemoval(
			meeting,
			this.details,
			(request) => (this.confirming = request)
		);
	}

	/** Where a text waits that somebody left half-typed. */
	get #firstTab(): Tab {
		if (this.summary.form.open) return 'summary';
		return this.details.isTyped ? 'settings' : 'source';
	}

	/** Goes on until the function that comes back is called. */
	open(): () => void {
		this.tab = this.#firstTab;
		if (this.meeting.view !== 'ready') void this.contracts.check();
		const close = this.meeting.open();
		return () => {
			close();
			this.reruns.stop();
			this.minutes.stop();
		};
	}

	#loadContent = () => {
		void this.recording.load();
		void this.tracks.load();
		void this.transcript.load();
		void this.analysis.load();
		void this.actionPoints.load();
		void this.contracts.check();
	};
}
