import type { NewContract } from '#lib/documents/contract-requests.ts';
import type { Contract, ContractDraft } from '#lib/documents/contract.ts';

type Origin = {
	fields: { title: string; type: string; prompt: string };
	depth: 'essential' | 'standard';
	draft: ContractDraft;
	/** The meeting that the address named */
	meetingId?: number;
	/** The contract whose parties and terms it takes over */
	source?: Contract;
};

export function draftedContract({ fields, depth, draft, meetingId, source }: Origin): NewContract {
	const prompt = fields.prompt.trim();
	return {
		title: fields.title.trim() || draft.title || 'Contract Draft',
		contract_type: fields.type || 'generic',
		content_markdown: draft.contract_draft || prompt,
		key_terms: {
			...source?.key_terms,
			missing_questions: draft.missing_questions ?? [],
			checklist: draft.checklist ?? [],
			draft_id: draft.id,
			template_used: depth,
			copied_from_contract_id: source?.id
		},
		notes: prompt,
		parties: source?.parties ?? undefined,
		meeting_id: meetingId ?? source?.meeting_id ?? undefined
	};
}
