import type { UnsentForm } from '../unsent-form.svelte.ts';

/** Shows a record in a form that may be in use already: what somebody has typed stays. */
export function followRecord<Fields extends Record<string, string>>(
	form: UnsentForm<Fields>,
	record: Fields
) {
	const typed = Object.entries(form.fields).filter(([name, text]) => text !== form.before[name]);
	form.edit(record);
	Object.assign(form.fields, Object.fromEntries(typed));
}
