import { sampleTitle } from '../../sample-titles.ts';
import { onNewPerson, type Person } from '../../world.ts';
import { addContract, type ContractRow } from './contract.ts';

const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 3600_000).toISOString();

type Sample = Pick<ContractRow, 'title' | 'content_markdown'> & Partial<ContractRow>;

const samples: (() => Sample)[] = [
	() => ({
		title: 'Keys to the second shop',
		contract_type: 'rental',
		status: 'completed',
		is_archived: true,
		created_at: daysAgo(210),
		content_markdown:
			'# Keys to the second shop\n\nThe owner of the house hands over two sets of keys for the time of the renovation.\n\n## Signatures\n\nSigned by both parties.'
	}),
	() => ({
		title: 'Pictures for the old menu',
		contract_type: 'contractor_work',
		status: 'terminated',
		created_at: daysAgo(120),
		content_markdown:
			'# Pictures for the old menu\n\nTwenty pictures for the printed menu, taken on one morning.\n\n## Signatures\n\nSigned by both parties.'
	}),
	() => ({
		title: 'Drafts stay between us',
		contract_type: 'nda',
		status: 'active',
		created_at: daysAgo(64),
		content_markdown:
			'# Drafts stay between us\n\nWhoever sees a draft of the new site shows it to nobody else before the opening.\n\n## Signatures\n\nSigned by both parties.'
	}),
	() => ({
		title: 'Advice on the opening week',
		contract_type: 'consulting',
		status: 'pending',
		created_at: daysAgo(12),
		content_markdown:
			'# Advice on the opening week\n\nThis agreement is between [NEEDS: client_name] and Northwind Studio.\n\n## What is agreed\n\n- Three mornings of advice before the opening\n- One visit in the first week\n\n## Payment\n\nThe price is [NEEDS: price], due within 30 days of the invoice.\n\n## Signatures\n\nPlace, date and signature of both parties:'
	}),
	() => ({
		title: 'Printed menus for Holm Coffee',
		contract_type: 'sales',
		created_at: daysAgo(2),
		content_markdown:
			'# Printed menus for Holm Coffee\n\nThis agreement is between Holm Coffee and Weber Print.\n\n## What is agreed\n\n- Five hundred menus on the heavier paper\n- Delivery before the opening on the fifteenth\n\n## Payment\n\nThe menus cost four hundred more than the last ones. Invoices are paid within 30 days.\n\n## Signatures\n\nPlace, date and signature of both parties:'
	})
];

const statuses = ['draft', 'pending', 'active', 'completed', 'terminated'];

/** For long lists: none of them is archived. */
function addMany(owner: Person, count: number) {
	for (let i = count; i > 0; i--) {
		const title = sampleTitle(i);
		addContract(owner, {
			title,
			status: statuses[i % statuses.length]!,
			created_at: daysAgo(220 + i),
			content_markdown: `# ${title}\n\nWhat was said is agreed.`
		});
	}
}

onNewPerson((person: Person & { contracts?: number }) => {
	addMany(person, person.contracts ?? 0);
	// Newcomers have no past
	if (person.has_captured_before) for (const sample of samples) addContract(person, sample());
});
