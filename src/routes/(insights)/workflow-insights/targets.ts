/** What the suggestions are judged against */
export const COMMIT_RATE_TARGET = 60;
export const SUGGESTIONS_TARGET = { least: 2, most: 3 };
export const PATTERN_TYPES = 7;
export const PATTERN_TYPES_TARGET = 5;

export const isOnTarget = (commitRate: number) => commitRate >= COMMIT_RATE_TARGET;

export const fillOf = (isMet: boolean) => (isMet ? 'bg-success' : 'bg-attention');

export const targetFill = (commitRate: number) => fillOf(isOnTarget(commitRate));
