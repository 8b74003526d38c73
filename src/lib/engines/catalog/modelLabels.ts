/** What a model is called. Ids of a known form say it themselves, whatever their source wrote. */
import { capitalizeLabel } from '../../base/text/capitalizeLabel'

const VERSION = String.raw`(\d+(?:\.\d+)?)`

type Label = (...parts: (string | undefined)[]) => string

const FORMS: readonly (readonly [RegExp, Label])[] = [
  [/^composer-(\d+)-(\d+)(?:-(.+))?$/, (major, minor, rest) => `Composer ${major}.${minor}${suffix(rest)}`],
  [
    new RegExp(`^gpt-${VERSION}-(astra|sol|luna|terra)(?:-(medium|high))?$`),
    (version, name, effort) => `${version}${suffix(name)}${effort ? ` · ${effort} effort` : ''}`,
  ],
  [new RegExp(`^muse-spark-${VERSION}$`), version => `Muse Spark ${version}`],
  [new RegExp(`^grok-${VERSION}$`), version => `Grok ${version}`],
  [
    new RegExp(`^swe-${VERSION}(?:-(high|medium|max|lightning|fast))?$`),
    (version, tier) => `SWE-${version}${suffix(tier)}`,
  ],
  [
    /^claude-(fable|opus|sonnet|haiku)-(\d+)(?:-(\d{1,2}))?(?:-\d{8})?$/,
    (family = '', major, minor) => `${capitalizeLabel(family)} ${major}${minor ? `.${minor}` : ''}`,
  ],
]

export function modelVersionLabel(id: string, label: string): string {
  for (const [form, labelOf] of FORMS) {
    const match = form.exec(id)
    if (match) return labelOf(...match.slice(1))
  }
  return label
}

/** For a model whose source gave it no label. */
export function deriveModelLabel(id: string): string {
  const words = id.replace(/^(?:gpt-)?(?:claude-)?/, '').split('-')
  return words.filter(Boolean).map(capitalizeLabel).join(' ') || id
}

const suffix = (word: string | undefined) => (word ? ` ${capitalizeLabel(word)}` : '')
