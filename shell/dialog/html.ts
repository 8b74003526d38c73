/** Markup into which values are always inserted as text, never as markup. */
export class Html {
  constructor(readonly source: string) {}
}

type Value = string | number | Html | Html[] | false | undefined

export function html(parts: TemplateStringsArray, ...values: Value[]): Html {
  return new Html(String.raw({ raw: parts }, ...values.map(source)))
}

function source(value: Value): string {
  if (value === false || value === undefined) return ''
  if (value instanceof Html) return value.source
  if (Array.isArray(value)) return value.map(source).join('')
  return String(value).replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)
}
