/*
 * Registers the service worker and passes its messages on to the app.
 * It stays outside the app's modules, so that an update still arrives when they fail to load.
 */
(() => {
	// The network went before the app's modules had arrived
	addEventListener('online', () => document.querySelector('main') || location.reload());

	if (!('serviceWorker' in navigator)) return;
	const workers = navigator.serviceWorker;

	// Asked before the local host: some phone shells serve the app from "localhost"
	const isNativeShell =
		location.protocol === 'capacitor:' || window.Capacitor?.isNativePlatform?.() === true;
	const isLocalHost = /^(localhost|\[::1\]|127(\.\d+){3})$/.test(location.hostname);

	if (isNativeShell) {
		console.log('Native runtime detected: Service Worker registration skipped');
	} else if (isLocalHost && !isForced()) {
		console.log('Development mode: Service Worker disabled');
		console.log('To enable it: localStorage.setItem("forceSW", "true"), then reload');
		unregisterAll().catch((error) => console.warn('Service workers are out of reach:', error));
	} else {
		workers.addEventListener('controllerchange', reloadForUpdate);
		workers.addEventListener('message', ({ data }) => passOn(data));
		addEventListener('load', register);
	}

	function isForced() {
		try {
			return localStorage.getItem('forceSW') === 'true';
		} catch {
			return false;
		}
	}

	async function unregisterAll() {
		for (const registration of await workers.getRegistrations()) {
			await registration.unregister();
			console.log('Unregistered existing service worker');
		}
	}

	/** The app knows what a reload would destroy; before it is there, nothing. */
	function reloadForUpdate() {
		if (window.__qlRenewPage) return window.__qlRenewPage();
		if (window.__qlPageGoes) return;
		window.__qlPageGoes = true;
		console.log('New app version detected, reloading');
		location.reload();
	}

	async function register() {
		try {
			const registration = await workers.register('/service-worker.js', {
				scope: '/',
				// The development server sends the worker as a module
				type: isLocalHost ? 'module' : 'classic'
			});
			console.log('Service Worker registered:', registration.scope);
			reportOnline(registration);
			for (const event of ['online', 'ql-token-ready'])
				addEventListener(event, () => reportOnline(registration));
		} catch (error) {
			console.error('Service Worker registration failed:', error);
		}
	}

	/** Captures kept by the worker can go out now, under the name of whoever is signed in. */
	async function reportOnline({ active }) {
		if (!active || !navigator.onLine) return;
		active.postMessage({ type: 'ONLINE', token: await window.__qlValidToken?.() });
	}

	const events = {
		CAPTURE_QUEUED: 'capture-queued',
		SYNC_COMPLETE: 'sync-complete',
		NOTIFICATION_CLICKED: 'notification-clicked',
		NOTIFICATION_DISMISSED: 'notification-dismissed'
	};

	function passOn({ type, elsewhere, ...detail }) {
		if (type === 'SW_UPDATED') return reloadForUpdate();
		// Another window answers this notification
		if (elsewhere || !events[type]) return;
		if (type === 'CAPTURE_QUEUED') console.log('Capture queued offline:', detail.count);
		if (type === 'SYNC_COMPLETE') console.log('Offline captures synced:', detail);
		dispatchEvent(new CustomEvent(events[type], { detail }));
	}
})();
