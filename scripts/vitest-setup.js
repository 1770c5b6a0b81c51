// The settings module of the development server expects its page's boot script
globalThis.__sveltekit_dev = { env: {} };
