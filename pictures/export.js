// Draws the pictures in static/ anew: CHROMIUM=<path of a Chromium> node pictures/export.js
import { readFile, writeFile } from 'node:fs/promises';
import { chromium } from '@playwright/test';

const root = new URL('..', import.meta.url);
const font = await readFile(
	new URL('node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2', root),
	'base64'
);

// The letter Q, whose tail is a quill
const mark = (ring = 'url(#ring)') => `
	<linearGradient id="ring" x1="0" y1="0" x2="1" y2="1">
		<stop stop-color="#c9c1ff"/><stop offset="1" stop-color="#7361f5"/>
	</linearGradient>
	<path d="M47.6 37.2A19.5 19.5 0 1 0 36.2 48.1" fill="none" stroke="${ring}" stroke-width="6.5" stroke-linecap="round"/>
	<path d="M28 28C42 27 53.5 37 58 58C37 53.5 27 42 28 28Z" fill="#fff"/>`;

const svg = (size, content, attributes = '') =>
	`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" ${attributes}>${content}</svg>`;

const tile = (scale, radius) => {
	const shift = 32 - 33 * scale;
	return svg(
		64,
		`<linearGradient id="ground" x1="0" y1="0" x2="0" y2="1">
			<stop stop-color="#5a4ee6"/><stop offset="1" stop-color="#3a2fb0"/>
		</linearGradient>
		<rect width="64" height="64" rx="${radius}" fill="url(#ground)"/>
		<g transform="translate(${shift} ${shift}) scale(${scale})">${mark('#cfc8ff')}</g>`
	);
};

const wordmark = `
	<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 174 52">
		<g transform="translate(0 1) scale(.78)">${mark()}</g>
		<text x="56" y="37" font-family="Inter" font-size="33" font-weight="600" letter-spacing="-.9" fill="#f2f4fa">Quillora</text>
	</svg>`;

const glyph = (paths, colour, fill = 'none') =>
	svg(
		24,
		paths,
		`fill="${fill}" stroke="${colour}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"`
	);

const flag = '<path d="M5 21V4c4-2.5 9 2.5 14 0v10c-5 2.5-10-2.5-14 0"/>';
const funnel = '<path d="M3.5 5h17l-6.5 7.5V18l-4 2.5v-8z"/>';
const microphone =
	'<rect x="9" y="3" width="6" height="11" rx="3"/><path d="M5 11.5a7 7 0 0 0 14 0M12 18.5V21"/>';
const calendar =
	'<rect x="4" y="5" width="16" height="15" rx="3"/><path d="M4 10h16M8.5 3v4M15.5 3v4"/>';
const shortcut = (paths) =>
	svg(
		48,
		`<rect width="48" height="48" rx="12" fill="#4a3ecb"/>
		<g transform="translate(12 12)" fill="none" stroke="#fff" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${paths}</g>`
	);

/** What a meeting can be made from */
const source = (paths) =>
	svg(
		48,
		`<linearGradient id="ground" x1="0" y1="0" x2="0" y2="1">
			<stop stop-color="#2c2752"/><stop offset="1" stop-color="#211e3f"/>
		</linearGradient>
		<rect width="48" height="48" rx="13" fill="url(#ground)"/>
		<g transform="translate(9.6 9.6) scale(1.2)" fill="none" stroke="#c4bbff" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round">${paths}</g>`
	);

const step = (number, isReached) =>
	svg(
		40,
		`<circle cx="20" cy="20" r="18" fill="${isReached ? '#6352e8' : '#141824'}" stroke="${isReached ? '#8b7cf8' : '#3b435a'}" stroke-width="2"/>
		<text x="20" y="26" text-anchor="middle" font-family="Inter" font-size="17" font-weight="600" fill="${isReached ? '#fff' : '#8c94a8'}">${number}</text>`
	);

/** Three people who have found together */
const team = svg(
	96,
	`<radialGradient id="glow">
		<stop stop-color="#7361f5" stop-opacity=".5"/><stop offset="1" stop-color="#5a4ee6" stop-opacity="0"/>
	</radialGradient>
	<linearGradient id="body" x1="0" y1="0" x2="0" y2="1">
		<stop stop-color="#c9c1ff"/><stop offset="1" stop-color="#7361f5"/>
	</linearGradient>
	<circle cx="48" cy="48" r="48" fill="url(#glow)"/>
	<g fill="#4a3ecb">
		<circle cx="25" cy="41" r="8.5"/><path d="M9 70a16 16 0 0 1 32 0z"/>
		<circle cx="71" cy="41" r="8.5"/><path d="M55 70a16 16 0 0 1 32 0z"/>
	</g>
	<g fill="url(#body)" stroke="#141824" stroke-width="3">
		<path d="M26 77a22 22 0 0 1 44 0z"/><circle cx="48" cy="38" r="12.5"/>
	</g>
	<path d="M76 14v10M71 19h10M18 17v7M14.5 20.5h7" stroke="#fff" stroke-width="2.5" stroke-linecap="round"/>`
);

const person = (ground = '#2b2560', figure = '#b3a8ff') =>
	svg(
		36,
		`<rect width="36" height="36" fill="${ground}"/>
		<g fill="${figure}"><circle cx="18" cy="14" r="6"/><path d="M6 36a12 12 0 0 1 24 0z"/></g>`
	);

/** Ground and figure of each member of the sample team */
const members = [
	['#123c3a', '#7fd6c6'],
	['#4a2340', '#f0a6cf'],
	['#1d3557', '#93c5f5'],
	['#4a3312', '#f5c877'],
	['#2b2560', '#b3a8ff']
];

const glow = svg(
	100,
	`<radialGradient id="glow">
		<stop stop-color="#7361f5" stop-opacity=".34"/>
		<stop offset=".35" stop-color="#6352e8" stop-opacity=".17"/>
		<stop offset=".7" stop-color="#5a4ee6" stop-opacity=".04"/>
		<stop offset="1" stop-color="#5a4ee6" stop-opacity="0"/>
	</radialGradient>
	<rect width="100" height="100" fill="url(#glow)"/>`
);

/** File, drawing, width, height */
const pictures = [
	['favicon.png', tile(0.74, 15), 512],
	['tab-icon.png', tile(0.74, 15), 32],
	['icon-maskable.png', tile(0.58, 0), 512],
	['navBarLogo.webp', wordmark, 522, 156],
	['logoFooter.png', wordmark, 400, 120],
	['flag.png', glyph(flag, '#8c94a8'), 48],
	['flagActive.png', glyph(flag, '#fbbf24', '#fbbf24'), 48],
	['flagFilter.png', glyph(funnel, '#c3c9d8'), 72],
	['flagFilterActive.png', glyph(funnel, '#fbbf24', '#fbbf24'), 72],
	['checkbox.png', glyph('<rect x="3" y="3" width="18" height="18" rx="5"/>', '#626b8a'), 72],
	[
		'checkboxActive.png',
		glyph(
			'<rect x="3" y="3" width="18" height="18" rx="5" fill="#6352e8" stroke="#6352e8"/><path d="m7.5 12.3 3 3 6-6.3"/>',
			'#fff'
		),
		72
	],
	[
		'search.png',
		glyph('<circle cx="11" cy="11" r="7.5"/><path d="m20.5 20.5-4.2-4.2"/>', '#8c94a8'),
		72
	],
	['microphone.png', glyph(microphone, '#fff'), 96],
	['mic.png', shortcut(microphone), 96],
	['meetings.png', shortcut(calendar), 96],
	['plus.webp', glyph('<path d="M12 5v14M5 12h14"/>', '#fff'), 48],
	['calendarGrey.png', glyph(calendar, '#8c94a8'), 72],
	[
		'clockGrey.png',
		glyph('<circle cx="12" cy="12" r="9"/><path d="M12 7v5l3.5 2"/>', '#8c94a8'),
		72
	],
	[
		'teamGrey.png',
		glyph(
			'<circle cx="9" cy="8" r="3.5"/><path d="M2.5 20a6.5 6.5 0 0 1 13 0M16 4.8a3.5 3.5 0 0 1 0 6.4M18 14.2a6.5 6.5 0 0 1 3.5 5.8"/>',
			'#8c94a8'
		),
		72
	],
	[
		'editCircle.png',
		glyph(
			'<circle cx="12" cy="12" r="10.5" stroke="#5b6377" stroke-width="1"/><path d="m14.6 7.3 2.1 2.1-7 7-2.8.7.7-2.8z" stroke-width="1.5"/>',
			'#c3c9d8'
		),
		96
	],
	['x-icon.png', glyph('<path d="m6 6 12 12M18 6 6 18"/>', '#c3c9d8'), 48],
	[
		'emoji.png',
		glyph(
			'<circle cx="12" cy="12" r="9"/><path d="M8.5 14.5a4.5 4.5 0 0 0 7 0M9 9.5v.01M15 9.5v.01"/>',
			'#c3c9d8'
		),
		72
	],
	['send.png', glyph('<path d="M20.5 3.5 3.5 10l7 3.5 3.5 7zM20.5 3.5l-10 10"/>', '#c3c9d8'), 72],
	['profilePicture.png', person(), 108],
	...members.map((colours, index) => [`member${index + 1}.png`, person(...colours), 108]),
	['warning.png', glyph('<path d="M12 4 2.8 19.5h18.4zM12 10v4.5M12 17.2v.01"/>', '#fbbf24'), 72],
	['teamImage.png', team, 288],
	[
		'teamSettings.png',
		glyph(
			'<path d="M4 7h9M19 7h1M4 17h1M11 17h9"/><circle cx="16" cy="7" r="3"/><circle cx="8" cy="17" r="3"/>',
			'#c3c9d8'
		),
		72
	],
	['elipse-bg2.png', glow, 100],
	[
		'import.png',
		source('<path d="M12 15V4M7.5 8.5 12 4l4.5 4.5M4 15v3a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-3"/>'),
		144
	],
	[
		'record.png',
		source('<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="3.5" fill="#c4bbff"/>'),
		144
	],
	['notes.png', source('<path d="M6 3h8l4 4v14H6zM9 11h6M9 15h6"/>'), 144],
	[
		'youtube.png',
		source(
			'<rect x="3" y="5" width="18" height="14" rx="3"/><path d="m10 9 5 3-5 3z" fill="#c4bbff"/>'
		),
		144
	],
	...[1, 2, 3, 4].flatMap((number) => [
		[number === 1 ? 'default1.png' : `${number}default.png`, step(number, false), 120],
		[`${number}active.png`, step(number, true), 120]
	])
];

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM });
const page = await browser.newPage();
for (const [file, drawing, width, height = width] of pictures) {
	await page.setViewportSize({ width, height });
	await page.setContent(`<style>
		@font-face { font-family: Inter; font-weight: 100 900; src: url(data:font/woff2;base64,${font}) }
		body { margin: 0 }
		svg { display: block; width: 100vw; height: 100vh }
	</style>${drawing}`);
	await page.evaluate(() => document.fonts.ready);
	let picture = await page.screenshot({ omitBackground: true });
	if (file.endsWith('.webp')) picture = await toWebp(picture);
	await writeFile(new URL(`static/${file}`, root), picture);
}
await browser.close();

async function toWebp(png) {
	const bytes = await page.evaluate(
		async (source) => {
			const image = new Image();
			image.src = source;
			await image.decode();
			const canvas = new OffscreenCanvas(image.width, image.height);
			canvas.getContext('2d').drawImage(image, 0, 0);
			const blob = await canvas.convertToBlob({ type: 'image/webp', quality: 0.92 });
			return [...new Uint8Array(await blob.arrayBuffer())];
		},
		`data:image/png;base64,${png.toString('base64')}`
	);
	return Buffer.from(bytes);
}
