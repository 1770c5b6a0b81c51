/*
 * For the meeting page of the video service, which loads this file: two links back into Quillora,
 * and word to its backend about whose the recording of this room will be.
 */
(() => {
	'use strict';

	// withSettings looks for the placeholder together with its single quotes and puts a JSON
	// string in place of both. With double quotes or a template string it would stay unfilled.
	const QUILLORA_APP_URL = '%WEB_URL%';
	const QUILLORA_API_URL = '%API_BASE%';

	const BUTTON_CONTAINER_ID = 'quillora-contract-buttons';
	const TOGGLE_ID = 'quillora-toggle-button';
	const STYLES_ID = 'quillora-button-styles';
	const TOKEN_KEY = 'quillora_token';

	const styles = `
		#${BUTTON_CONTAINER_ID} {
			position: fixed;
			top: 20px;
			right: 20px;
			z-index: 10000;
			display: flex;
			flex-direction: column;
			gap: 10px;
			transition: opacity 0.3s, visibility 0.3s;
		}
		#${BUTTON_CONTAINER_ID}.hidden {
			opacity: 0;
			visibility: hidden;
			pointer-events: none;
		}
		#${TOGGLE_ID} {
			position: fixed;
			top: 20px;
			right: 230px;
			z-index: 10001;
			padding: 8px 12px;
			border: 1px solid rgb(255 255 255 / 0.2);
			border-radius: 8px;
			background: rgb(20 20 28 / 0.75);
			color: #fff;
			font: 600 12px system-ui, sans-serif;
			cursor: pointer;
		}
		.quillora-button {
			box-sizing: border-box;
			min-width: 200px;
			padding: 12px 16px;
			border-radius: 10px;
			background: rgb(98 76 214 / 0.92);
			box-shadow: 0 2px 8px rgb(0 0 0 / 0.3);
			color: #fff;
			font: 700 14px system-ui, sans-serif;
			text-decoration: none;
			transition: transform 0.2s, box-shadow 0.2s;
		}
		.quillora-button:hover {
			transform: translateY(-2px);
			box-shadow: 0 6px 16px rgb(0 0 0 / 0.45);
		}
		.quillora-button:focus-visible, #${TOGGLE_ID}:focus-visible {
			outline: 2px solid #fff;
			outline-offset: 2px;
		}
		.quillora-button-icon {
			margin-right: 8px;
		}
		@media (max-width: 768px) {
			#${BUTTON_CONTAINER_ID} { top: 10px; right: 10px; }
			#${TOGGLE_ID} { top: 10px; right: 180px; }
			.quillora-button { min-width: 160px; padding: 10px 8px; font-size: 12px; }
		}
		@media (prefers-reduced-motion: reduce) {
			#${BUTTON_CONTAINER_ID}, .quillora-button { transition: none; }
			.quillora-button:hover { transform: none; }
		}
	`;

	/**
	 * A value that may have been encoded twice on its way here.
	 * @param {string} key
	 */
	function fromQuery(key) {
		// URLSearchParams has already decoded once, so "a%252Fb" arrives as "a%2Fb" and the second
		// decoding makes it "a/b".
		const value = new URLSearchParams(location.search).get(key);
		try {
			return value && decodeURIComponent(value);
		} catch {
			// A stray percent sign, as in "50% off", makes decodeURIComponent throw; the value
			// decoded once is then the right one.
			return value;
		}
	}

	/**
	 * Whoever copies the address to invite somebody must not give their account away with it. The page's
	 * place in the history remembers the token instead, so that a reload still knows whose room this is.
	 */
	function takeTokenFromAddress() {
		const token = fromQuery(TOKEN_KEY);
		if (!token) return history.state?.[TOKEN_KEY] ?? null;
		// The other parameters are filtered as raw text, which keeps their encoding as it was.
		// "?a=1&quillora_token=x&b=2#c" becomes "?a=1&b=2#c".
		const others = location.search
			.slice(1)
			.split('&')
			.filter((part) => !part.startsWith(`${TOKEN_KEY}=`));
		const address = `${location.pathname}${others.length ? '?' : ''}${others.join('&')}${location.hash}`;
		// Replacing the entry neither reloads the page nor adds a step to go back to. The meeting
		// page's own state is spread in first, or it would be lost.
		history.replaceState({ ...history.state, [TOKEN_KEY]: token }, '', address);
		return token;
	}
	// Taken once, as the script starts. Afterwards the address no longer holds the token, so later
	// readers need this constant.
	const sentToken = takeTokenFromAddress();

	// The last part of the path that isn't empty: "/team/weekly/" gives "weekly", and "/" gives
	// "unknown-room".
	const getRoomName = () => location.pathname.split('/').filter(Boolean).at(-1) ?? 'unknown-room';

	function getMeetingId() {
		const id = fromQuery('ql_meeting_id');
		if (id) console.log('[Quillora] Found ql_meeting_id in URL:', id);
		else console.warn('[Quillora] No ql_meeting_id found in URL');
		return id || null;
	}

	/** There only where the meeting page shares the app's own origin. */
	function storedToken() {
		try {
			// A missing entry is parsed as "null" and ends as null without a warning; only text
			// that isn't JSON, or storage that refuses access, reaches the catch.
			const token = JSON.parse(localStorage.getItem('auth') ?? 'null')?.token;
			return typeof token === 'string' ? token : null;
		} catch (error) {
			console.warn('[Quillora] The stored sign-in could not be read:', error);
			return null;
		}
	}

	// A token that came with the address goes before one in storage.
	function getAuthToken() {
		if (sentToken) {
			console.log('[Quillora] Found quillora_token in URL, length:', sentToken.length);
			return sentToken;
		}
		const stored = storedToken();
		if (stored) console.log('[Quillora] Found token in localStorage, length:', stored.length);
		else console.warn('[Quillora] No auth token found in URL or localStorage');
		return stored || null;
	}

	/** @param {string} room */
	async function registerRecordingSession(room) {
		const token = getAuthToken();
		const meetingId = getMeetingId();
		// The time in milliseconds tells apart several registrations of the same room.
		const recordingId = `jitsi-${room}-${Date.now()}`;
		console.log('[Quillora] Registering recording session:', {
			room,
			recording_id: recordingId,
			meeting_id: meetingId ?? 'missing',
			has_token: !!token,
			token_length: token?.length ?? 0
		});
		if (!token)
			console.warn('[Quillora] No auth token available - recording will be attributed to bot');
		try {
			// Cookies go along even to another origin. Without a token the spread adds no
			// Authorization header, and without a meeting id the field is left out of the body
			// altogether.
			const answer = await fetch(`${QUILLORA_API_URL}/api/v1/jitsi/recording/start`, {
				method: 'POST',
				credentials: 'include',
				headers: {
					'Content-Type': 'application/json',
					...(token && { Authorization: `Bearer ${token}` })
				},
				body: JSON.stringify({
					room,
					recording_id: recordingId,
					auth_token: token,
					...(meetingId && { meeting_id: meetingId })
				})
			});
			// fetch doesn't reject on an HTTP error, so a refusal has to be noticed here. The
			// catch below gets failed connections and answers whose body can't be read.
			if (!answer.ok) {
				console.error('[Quillora] Registration refused:', answer.status, await answer.text());
				return false;
			}
			console.log('[Quillora] Recording session registered:', await answer.json());
			return true;
		} catch (error) {
			console.error('[Quillora] Registration failed:', error);
			return false;
		}
	}

	function injectStyles() {
		// initialize runs again whenever the address changes, and the id keeps the styles from
		// being added twice.
		if (document.getElementById(STYLES_ID)) return;
		const sheet = document.createElement('style');
		sheet.id = STYLES_ID;
		sheet.textContent = styles;
		document.head.append(sheet);
	}

	function toggleButtonsVisibility() {
		const container = document.getElementById(BUTTON_CONTAINER_ID);
		const toggle = document.getElementById(TOGGLE_ID);
		if (!container || !toggle) return;
		// classList.toggle answers true when it has just added the class, so the label offers to
		// show what is now hidden.
		toggle.textContent = container.classList.toggle('hidden') ? 'Show QL' : 'Hide QL';
	}

	/** @param {{ icon: string, text: string, title: string, path: string }} target */
	function link({ icon, text, title, path }) {
		const element = document.createElement('a');
		element.className = 'quillora-button';
		element.href = QUILLORA_APP_URL + path;
		element.target = '_blank';
		element.rel = 'noopener noreferrer';
		element.title = title;
		const picture = document.createElement('span');
		picture.className = 'quillora-button-icon';
		picture.ariaHidden = 'true';
		picture.textContent = icon;
		// append puts a string in as a text node, so the label is never read as HTML.
		element.append(picture, text);
		return element;
	}

	function createButtonContainer() {
		// initialize calls this twice, after a timer and once the interface is drawn. Whichever
		// comes first adds the buttons; the other finds them and stops, which also keeps the
		// recording from being registered a second time.
		if (document.getElementById(BUTTON_CONTAINER_ID)) return;
		const room = getRoomName();
		const meetingId = getMeetingId();

		const toggle = document.createElement('button');
		toggle.id = toggle.className = TOGGLE_ID;
		toggle.type = 'button';
		toggle.title = 'Hide/Show Quillora buttons';
		toggle.textContent = 'Hide QL';
		toggle.addEventListener('click', toggleButtonsVisibility);

		const container = document.createElement('div');
		container.id = BUTTON_CONTAINER_ID;
		container.className = 'quillora-button-container';
		// Only an id made wholly of digits is passed on: "42" gives "&from_meeting=42", while
		// "abc" or no id gives nothing.
		const fromMeeting = /^\d+$/.test(meetingId ?? '') ? `&from_meeting=${meetingId}` : '';
		// The summary falls back on the room's name, which is taken from the path still
		// percent-encoded and so isn't encoded again.
		container.append(
			link({
				icon: '📝',
				text: 'Draft Contract',
				title: 'Open contract drafting assistant in new tab',
				path: `/contracts?prompt=1${fromMeeting}`
			}),
			link({
				icon: '📄',
				text: 'Meeting Summary',
				title: 'View meeting summary and notes',
				path: `/meeting/${meetingId ? encodeURIComponent(meetingId) : room}`
			})
		);
		document.body.append(toggle, container);
		console.log('Quillora buttons added for room:', room);

		// The buttons don't wait for the backend. A failed request comes back as false rather than
		// as a rejection, so no catch is needed.
		void registerRecordingSession(room).then((done) => {
			if (done) console.log('Pre-registered recording session for room:', room);
		});
	}

	const drawnInterface =
		'#react > *, [data-testid="videoContainer"], .large-video-container, .videocontainer';

	async function waitForJitsi() {
		// Looks at once and then every second, for as long as it takes.
		while (!document.querySelector(drawnInterface))
			await new Promise((resolve) => setTimeout(resolve, 1000));
	}

	function initialize() {
		console.log('Quillora Jitsi integration initializing...');
		injectStyles();
		// Adds the buttons after two seconds even if none of the selectors above ever matches.
		setTimeout(createButtonContainer, 2000);
		void waitForJitsi().then(createButtonContainer);
	}

	// The head and body that the buttons need may not be there while the document is still being
	// parsed.
	if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', initialize);
	else initialize();

	// The meeting page moves on without loading anew
	let address = location.href;
	// pushState fires no event of its own, so changes to the document serve as the occasion to
	// compare addresses. The new address is noted before the delay; otherwise each further change
	// within that second would start initialize again.
	new MutationObserver(() => {
		if (location.href === address) return;
		address = location.href;
		setTimeout(initialize, 1000);
	}).observe(document, { childList: true, subtree: true });
})();
