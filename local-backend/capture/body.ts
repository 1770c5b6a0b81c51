import type { HonoRequest } from 'hono';
import * as v from 'valibot';

/** The JSON body when it has the wanted shape. */
export async function bodyOf<S extends v.GenericSchema>(
	request: HonoRequest,
	schema: S
): Promise<v.InferOutput<S> | undefined> {
	const result = v.safeParse(schema, await request.json());
	return result.success ? result.output : undefined;
}
