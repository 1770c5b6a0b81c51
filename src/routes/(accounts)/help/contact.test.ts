import { expect, test } from 'vitest';
import { contactErrors } from './contact.ts';

const fine = { name: 'Nora', email: 'nora@quillora.test', message: 'Hello', consent: true };

test.each([
	['nora@quillora.test', ''],
	['  ', 'Email is required'],
	[' nora@quillora.test', 'Provide a valid email'],
	['nora@quillora', 'Provide a valid email'],
	['nora@@quillora.test', 'Provide a valid email']
])('%j: %j', (email, error) => {
	expect(contactErrors({ ...fine, email })).toMatchObject({ email: error, name: '' });
});

test('everything that is missing is told at once', () => {
	const errors = contactErrors({ name: ' ', email: '', message: '\n', consent: false });
	expect(Object.values(errors).filter(Boolean)).toHaveLength(4);
});
