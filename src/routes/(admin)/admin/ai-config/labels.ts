import type { AiProvider } from '#lib/admin/ai-config.ts';
import type { PillTone } from '#lib/ui/styles.ts';

/** "meeting_minutes" reads "Meeting Minutes". */
export const formatUseCaseLabel = (name: string): string =>
	name.replaceAll('_', ' ').replace(/(^|\s)\S/g, (start) => start.toUpperCase());

export function providerAvailability(provider: Pick<AiProvider, 'enabled' | 'available'>): {
	label: string;
	tone: PillTone;
} {
	if (!provider.enabled) return { label: 'Disabled', tone: 'neutral' };
	return provider.available
		? { label: 'Available', tone: 'success' }
		: { label: 'Unavailable', tone: 'danger' };
}
