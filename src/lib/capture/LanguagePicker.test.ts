import { mount, unmount } from 'svelte';
import { expect, test } from 'vitest';
import LanguagePicker from './LanguagePicker.svelte';

const onRetranscribe = () => {};
const capture = { unsetLabel: 'Auto-detected', unsetPrompt: 'Wrong language?' };

test.each([
	[{ onRetranscribe, isOwner: true }, 'Language: Not detected Set language'],
	[{ onRetranscribe, isOwner: true, ...capture }, 'Language: Auto-detected Wrong language?'],
	[{ onRetranscribe, isOwner: true, detectedLanguage: 'SV ' }, 'Language: Swedish Wrong language?'],
	[{ onRetranscribe, detectedLanguage: 'fi' }, 'Language: fi'],
	[{ isOwner: true, detectedLanguage: 'sv' }, 'Language: Swedish']
])('%j reads %j', async (props, text) => {
	const picker = mount(LanguagePicker, { target: document.body, props });
	expect(document.body.textContent!.replace(/\s+/g, ' ').trim()).toBe(text);
	await unmount(picker);
});
