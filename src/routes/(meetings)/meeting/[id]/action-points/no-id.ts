export const NO_ID = 'This action point predates editable action points and has no id.';
