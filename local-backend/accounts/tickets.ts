import { timingSafeEqual } from 'node:crypto';
import { encode, sign } from './sessions.ts';

type Read<Claims> = { claims: Claims; expired: boolean };

/** Signed texts of one kind that let their bearer in somewhere for a while, account or not. */
export class Tickets<Claims extends object> {
	readonly #kind: string;

	constructor(kind: string) {
		this.#kind = kind;
	}

	issue(claims: Claims, seconds: number): string {
		return this.#sealed(claims, Date.now() + seconds * 1000);
	}

	/** Valid that long at least, and the same text for as long as possible. */
	steady(claims: Claims, seconds: number): string {
		const span = seconds * 1000;
		return this.#sealed(claims, (Math.floor(Date.now() / span) + 2) * span);
	}

	#sealed(claims: Claims, until: number): string {
		const text = encode({ kind: this.#kind, claims, until });
		return `${text}.${sign(text)}`;
	}

	/** Nothing for a forged one, or one of another kind. */
	read(ticket: string): Read<Claims> | undefined {
		const [text = '', signature = ''] = ticket.split('.');
		const [given, right] = [Buffer.from(signature), Buffer.from(sign(text))];
		if (given.length !== right.length || !timingSafeEqual(given, right)) return;
		const { kind, claims, until } = JSON.parse(Buffer.from(text, 'base64url').toString());
		return kind === this.#kind ? { claims, expired: until < Date.now() } : undefined;
	}

	valid(ticket: string): Claims | undefined {
		const read = this.read(ticket);
		return read?.expired ? undefined : read?.claims;
	}
}
