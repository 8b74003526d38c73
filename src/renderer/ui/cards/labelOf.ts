export type Labelled = string | { id?: string; title?: string; label?: string }

/** What to call a source, a model or a command: it may be a plain text. */
export const labelOf = (item: Labelled): string =>
  typeof item === 'string' ? item : (item.label ?? item.title ?? item.id ?? '')
