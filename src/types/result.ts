/**
 * The answer of most requests: whether it worked and, if not, one plain line that says why. A code goes with it where
 * callers tell this refusal from others.
 */
export type Result<Fields = unknown> = { ok: boolean; error?: string; code?: string } & Fields

/** The stricter form: the fields are there exactly when it worked. */
export type Outcome<Fields = unknown> = ({ ok: true } & Fields) | { ok: false; error: string }
