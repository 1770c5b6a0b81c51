import { goto } from '$app/navigation';
import { path } from '#lib/api/path.ts';

export const openContract = (id: number) => void goto(path`/contracts/${id}/editor`);
