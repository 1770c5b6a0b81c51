import js from '@eslint/js';
import svelte from 'eslint-plugin-svelte';
import globals from 'globals';
import ts from 'typescript-eslint';

export default ts.config(
	{ ignores: ['build/', '.svelte-kit/', 'scratch/', 'playwright-report/', 'test-results/'] },
	js.configs.recommended,
	...ts.configs.recommended,
	...svelte.configs.recommended,
	{
		languageOptions: { globals: { ...globals.browser, ...globals.node } },
		rules: {
			// TypeScript knows the globals better
			'no-undef': 'off',
			'@typescript-eslint/no-unused-vars': [
				'error',
				{ argsIgnorePattern: '^_', ignoreRestSiblings: true }
			],
			// The app is always served from the root of its origin
			'svelte/no-navigation-without-resolve': 'off',
			// State classes keep plain collections where nothing renders from them
			'svelte/prefer-svelte-reactivity': 'off'
		}
	},
	{
		// The ground floor: every subject stands on it, so it can stand on none
		files: ['src/lib/{api,auth}/**'],
		rules: {
			'no-restricted-imports': [
				'error',
				{
					patterns: [
						{
							regex: '^(\\.\\./|#lib/)(?!api/|auth/)[^/]+/',
							message: 'api and auth know no subject: move what they need down.'
						}
					]
				}
			]
		}
	},
	{
		files: ['src/lib/ui/**'],
		rules: {
			'no-restricted-imports': [
				'error',
				{
					patterns: [
						{
							regex: '^(#lib/(?!ui/)|\\.\\./(\\.\\./)?(?!\\.\\.|forms/|dialogs/|messages/))[^/]+/',
							message: 'The kit knows nothing but itself.'
						}
					]
				}
			]
		}
	},
	{
		files: ['**/*.svelte', '**/*.svelte.ts'],
		languageOptions: { parserOptions: { parser: ts.parser } }
	}
);
