import { SEVERITIES, type Severity } from './finding'
import type { DesignReview } from './reviewDesign'

const STYLES = { bold: 1, dim: 2, red: 31, green: 32, yellow: 33 }
const STYLE_OF_SEVERITY = { critical: 'red', warn: 'yellow', info: 'dim' } as const

/** A review for a terminal. `receipt` is its path, if one was written. */
export function designReviewText(review: DesignReview, receipt?: string): string {
  const { filesScanned, totalHexLiterals, tokensKnown, score, ok, counts, findings } = review
  const tally = SEVERITIES.map(severity =>
    paint(STYLE_OF_SEVERITY[severity], `${counts[severity]} ${severity}`),
  )
  return [
    `${paint('bold', 'design-review')} — ${filesScanned} files, ${totalHexLiterals} color literals, ${tokensKnown} tokens known`,
    `score ${paint(ok ? 'green' : 'red', `${score}/100`)}  ·  ${tally.join('  ')}`,
    '',
    ...(findings.length === 0
      ? [paint('green', '✓ clean — no taste violations under the codified rules.')]
      : []),
    ...SEVERITIES.filter(severity => counts[severity] > 0).flatMap(severity => section(review, severity)),
    ...(receipt ? [paint('dim', `receipt: ${receipt}`)] : []),
    paint(
      'dim',
      "note: warm-vs-cool palette + font family are intentionally NOT linted — that is a person's call.",
    ),
  ].join('\n')
}

function section({ findings }: DesignReview, severity: Severity): string[] {
  const style = STYLE_OF_SEVERITY[severity]
  const lines = findings
    .filter(found => found.severity === severity)
    .flatMap(({ rule, file, line, message, snippet }) => [
      `  ${paint(style, '•')} [${rule}] ${file}:${line}`,
      `    ${message}`,
      ...(snippet ? [`    ${paint('dim', snippet)}`] : []),
    ])
  return [paint(style, paint('bold', severity.toUpperCase())), ...lines, '']
}

const paint = (style: keyof typeof STYLES, text: string) => `\x1b[${STYLES[style]}m${text}\x1b[0m`
