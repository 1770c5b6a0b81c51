import { loadAdminAccess } from '#lib/admin/access.ts';

export const load = loadAdminAccess('admin/ai-config');
