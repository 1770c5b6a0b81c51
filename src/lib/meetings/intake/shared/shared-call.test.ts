import { expect, test } from 'vitest';
import { callIdentityMetadata, needsCallNaming } from './shared-call.ts';

const dialer = 'com.phone.Dialer.files';

test.each([
	[{ call_contact: 'Recording 2024-05-01' }, true],
	[{ call_contact: 'Recording 2024-05-01.m4a' }, true],
	[{ share_title: 'call recording from 2024_5_1' }, true],
	[{ share_title: '2024.05.01' }, true],
	[{ share_title: '2024.05.01 Anna' }, true],
	[{ clip_label: ' .m4a ', media_title: 7 }, true],
	[{}, true],
	[{ call_contact: 'Recording 2024-05-01', call_number: '+47 555 01234' }, false],
	[{ media_title: 'Meeting with Anna' }, false],
	[{ share_subject: 'Anna.m4a' }, false],
	[{ source_authority: 'com.files' }, false],
	[{ source_authority: undefined }, false]
])('a share with %j needs a name: %s', (metadata, needed) => {
	const callMetadata = { source_authority: dialer, ...metadata };
	expect(needsCallNaming({ tempPath: '/a', name: 'a', mimeType: '', callMetadata })).toBe(needed);
});

test.each([
	[{ contact_id: 4 }, 'Anna', { call_contact: 'Anna', call_contact_id: 4 }],
	[{ team_id: 2 }, ' Design ', { call_contact: 'Design', call_team_id: 2 }],
	[{ name: 'Bo' }, 'Just use “Bo”', { call_contact: 'Bo' }],
	[
		{ name: 'Bo', create_contact: true as const },
		'Create contact “Bo”',
		{ call_contact: 'Bo', call_contact_create: true }
	]
])('the choice %j is uploaded as metadata', (pick, label, metadata) => {
	expect(callIdentityMetadata(pick, label)).toEqual(metadata);
});
