import type { GuideProposal } from '../atoms/atom.ts';

/** The part of a raw reply that is meant for the user, also while the reply is still arriving. */
export function extractConversational(raw: string): string {
	const marked = raw.split('<conversational>').slice(1).join('<conversational>');
	const text = raw.includes('<conversational>')
		? marked.split('</conversational>')[0]!
		: raw.split('<proposal>')[0]!;
	return text.trim();
}

/** The step that a raw reply proposes, or nothing when it proposes none that can be read. */
export function parseGuideProposal(raw: string): GuideProposal | undefined {
	const block = /<proposal>(.*?)<\/proposal>/s.exec(raw)?.[1]!.trim();
	if (!block || block.toUpperCase() === 'NONE') return;
	const fence = block.includes('```json') ? '```json' : '```';
	const json = block.includes(fence)
		? block.split(fence).slice(1).join(fence).split('```')[0]!
		: block;
	try {
		const { type, label, args, confidence } = JSON.parse(json.trim());
		return {
			action_type: type || 'unknown',
			label: label || (type ? `${type} action` : 'Action'),
			args: args || {},
			confidence: typeof confidence === 'number' ? confidence : 0.8
		};
	} catch {
		return;
	}
}
