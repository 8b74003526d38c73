const LABELS: readonly [RegExp, string][] = [
  [/^claude(?:-|$)/i, 'Claude'],
  [/^(?:gpt-|codex)/i, 'Codex'],
  [/^nuvro(?::|2-)max/i, 'Nuvro 2 Max'],
  [/^nuvro(?::|2-)pro/i, 'Nuvro 2 Pro'],
  [/^(?:nuvro(?::|2-)fast|fireworks|kimi)/i, 'Nuvro 2 Fast'],
  [/^(?:cursor|composer)/i, 'Nuvro Code Fast'],
  [/^(?:meta:|muse)/i, 'Muse'],
]

/** The engine behind a receipt, which may name a model, an engine or a backend. The first id that tells wins. */
export const engineLabelForIds = (ids: readonly (string | undefined)[]): string =>
  ids.map(id => LABELS.find(([form]) => form.test(id ?? ''))?.[1]).find(Boolean) ?? 'Nuvro engine'
