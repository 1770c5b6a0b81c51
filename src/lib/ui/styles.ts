/** The named looks of the interface. A page composes these and never invents a button or pill. */

const ring = 'focus-visible:outline-2 focus-visible:outline-offset-2 focus-visible:outline-accent';

export const typography = {
	pageTitle: 'text-[2rem] leading-normal font-semibold tracking-tight text-primary',
	subtitle: 'mt-2 max-w-2xl text-base leading-normal text-muted sm:text-xl',
	sectionTitle: 'text-xl leading-normal font-semibold text-primary',
	cardTitle: 'text-base leading-normal font-semibold text-primary',
	body: 'text-sm leading-normal text-secondary',
	meta: 'text-xs leading-normal text-muted'
};

const outlineButton =
	'border-card-border bg-transparent text-secondary not-disabled:hover:bg-white/5 not-disabled:hover:text-primary';

const buttonVariants = {
	primary: 'border-transparent bg-cta text-white not-disabled:hover:bg-cta-hover',
	secondary: outlineButton,
	ghost: outlineButton,
	danger: 'border-danger/50 bg-danger/10 text-danger-text not-disabled:hover:bg-danger/20'
};

const buttonSizes = {
	md: 'px-4 py-2 text-sm',
	sm: 'min-h-9 px-3 py-1 text-[0.82rem]'
};

export type ButtonVariant = keyof typeof buttonVariants;
export type ButtonSize = keyof typeof buttonSizes;

export function buttonClass(variant: ButtonVariant = 'primary', size: ButtonSize = 'md'): string {
	return `inline-flex items-center justify-center gap-2 rounded-lg border font-medium transition-colors disabled:cursor-not-allowed disabled:opacity-60 ${ring} ${buttonVariants[variant]} ${buttonSizes[size]}`;
}

export function cardClass(interactive = false): string {
	const card = 'rounded-xl border border-card-border bg-card';
	return interactive
		? `${card} transition-colors hover:border-accent hover:bg-surface-2 ${ring}`
		: card;
}

export const inputClass =
	'w-full rounded-lg border border-field-border bg-input px-3 py-2 text-sm text-primary transition-colors placeholder:text-muted focus:border-accent focus:outline-hidden disabled:cursor-not-allowed disabled:opacity-60';

export const selectClasses = {
	wrap: 'relative inline-block',
	label: (context: 'page' | 'card' = 'page') =>
		`pointer-events-none absolute -top-2 left-2.5 z-10 px-1 text-[0.625rem] font-medium tracking-wide text-muted uppercase ${context === 'card' ? 'bg-card' : 'bg-page'}`,
	select: `h-9 min-w-[9.5rem] appearance-none rounded-lg border border-field-border bg-input pr-9 pl-3 text-sm text-primary [&>option]:bg-surface-0 ${ring}`,
	chevron: 'pointer-events-none absolute top-1/2 right-3 size-4 -translate-y-1/2 text-muted'
};

export function menuItemClass(align: 'center' | 'start' = 'center'): string {
	return `flex w-full gap-3 rounded-lg px-3 py-2 text-left text-sm font-medium text-secondary hover:bg-white/5 hover:text-primary focus-visible:bg-white/5 focus-visible:text-primary focus-visible:outline-2 focus-visible:outline-accent ${align === 'start' ? 'items-start' : 'items-center'}`;
}

/** A row of what a search offers to pick */
export const choiceClass =
	'flex w-full items-center gap-3 rounded-md px-3 py-2 text-left transition-colors enabled:hover:bg-white/5 focus-visible:outline-2 focus-visible:-outline-offset-2 focus-visible:outline-accent disabled:cursor-not-allowed disabled:opacity-60';

/** The layer over the page, to which each dialog adds its height above it, and what lies in it */
export const dialogClasses = {
	layer: 'fixed inset-0 top-(--banner-height,0px) grid place-items-center',
	// Only dimmed: blurring what lies behind takes so long on some machines that typing lags
	backdrop: 'absolute inset-0 bg-surface-0/70',
	box: 'relative max-h-[calc(90dvh-var(--banner-height,0px))] w-[calc(100%---spacing(8))] overflow-y-auto overscroll-contain rounded-2xl border border-card-border bg-card shadow-2xl shadow-black/60 outline-none'
};

export const pillClass =
	'inline-flex items-center gap-1 rounded-full px-2 py-0.5 text-xs font-medium';

export const mutedPillClass = `${pillClass} bg-white/5 text-muted`;

export const emptyBlockClass =
	'rounded-xl border border-dashed border-card-border px-6 py-12 text-center';

const iconButtonTones = {
	default:
		'border-card-border bg-white/5 text-secondary not-disabled:hover:bg-white/10 not-disabled:hover:text-primary',
	attention:
		'border-attention/40 bg-attention/10 text-attention-text not-disabled:hover:bg-attention/20',
	danger: 'border-danger/40 bg-danger/10 text-danger-text not-disabled:hover:bg-danger/20'
};

export type IconButtonTone = keyof typeof iconButtonTones;

export type IconButtonSize = 'md' | 'lg';

export function iconButtonClass(
	tone: IconButtonTone = 'default',
	size: IconButtonSize = 'md'
): string {
	return `inline-flex shrink-0 items-center justify-center rounded-lg border transition-colors disabled:cursor-not-allowed disabled:opacity-60 ${ring} ${iconButtonTones[tone]} ${size === 'lg' ? 'size-10' : 'size-8'}`;
}

export const pillBaseClass =
	'inline-flex items-center gap-1 rounded-full border font-medium whitespace-nowrap';

export const pillSizeClasses = { sm: 'px-2 py-0.5 text-xs', lg: 'px-3 py-1 text-sm' };

export const pillToneClasses = {
	neutral: 'border-white/10 bg-white/5 text-secondary',
	success: 'border-success/40 bg-success/10 text-success-text',
	attention: 'border-attention/40 bg-attention/10 text-attention-text',
	info: 'border-info/40 bg-info/10 text-info-text',
	danger: 'border-danger/40 bg-danger/10 text-danger-text',
	accent: 'border-accent/40 bg-accent/10 text-accent-text'
};

export type PillTone = keyof typeof pillToneClasses;
export type PillSize = keyof typeof pillSizeClasses;

export const tabListClass = 'flex flex-wrap gap-x-1 border-b border-card-border';

export function tabClass(active: boolean): string {
	const look = active
		? 'border-accent font-semibold text-primary'
		: 'border-transparent font-medium text-muted hover:border-white/20 hover:text-primary';
	return `-mb-px inline-flex items-center gap-2 border-b-2 px-3 py-2 text-sm transition-colors ${ring} ${look}`;
}

export const tabCountClass =
	'inline-flex h-6 min-w-6 items-center justify-center rounded-full bg-white/10 px-1.5 text-xs text-secondary';
export const tabCountPlaceholderClass = 'inline-block h-6 w-4 rounded-full bg-white/10';

export const cappedScrollClass = 'max-h-[26rem] overflow-y-auto';
export const scrollFadeClass =
	'pointer-events-none absolute inset-x-0 bottom-0 h-10 bg-linear-to-t from-card to-transparent';

export const errorBannerClass =
	'flex flex-wrap items-center gap-3 rounded-lg border border-danger/40 bg-danger/10 px-4 py-3 text-sm text-danger-text';

export const subtleBorderClass = 'border-subtle-border';

export function segmentButtonClass(active: boolean): string {
	const look = active
		? 'border-accent bg-accent/10 font-semibold text-primary'
		: 'border-card-border font-medium text-secondary hover:bg-white/5';
	return `inline-flex min-h-9 items-center gap-2 rounded-lg border px-3 py-1 text-sm transition-colors ${ring} ${look}`;
}
