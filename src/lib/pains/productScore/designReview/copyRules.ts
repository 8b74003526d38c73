/** Checks that a screen shows instead of explaining, and never shouts. */
import { type Finding, finding } from './finding'
import type { SourceLine } from './sourceFiles'

const ALL_CAPS = /\buppercase\b|font-variant\s*:\s*small-caps/

const BETWEEN_TAGS = />([^<>{}]*)(?=<)/g
const LINE_OF_PROSE = /^[A-Z][^<>{}=;()`]*[a-z.!?,]$/
const COPY_PROPERTY =
  /\b(?:description|subtitle|subTitle|hint|helper|helperText|caption|explainer|blurb|tagline|sub|detail|body)\s*[:=]\s*\{?\s*(["'`])([^"'`]{20,})\1/
const WORD = /[A-Za-z][A-Za-z'’-]*/g
const WORDS_OF_AN_EXPLANATION = 9
/** Error messages may be of any length. */
const ERROR_COPY =
  /\b(couldn'?t|could not|can'?t|cannot|failed|failure|error|try again|not found|unavailable|offline|expired|denied|blocked|missing|lost)\b/i

export const allCaps = (lines: SourceLine[]): Finding[] =>
  lines
    .filter(({ raw }) => ALL_CAPS.test(raw))
    .map(line =>
      finding(
        'no-all-caps',
        line,
        "all-caps / tracked-uppercase label — The product's owner strongly dislikes these. Use sentence/title case.",
        { snippet: line.raw.trim().slice(0, 140) },
      ),
    )

export const explanatoryCopy = (lines: SourceLine[]): Finding[] =>
  lines
    .filter(({ file }) => file.endsWith('.tsx'))
    .flatMap(line =>
      textsOn(line.code)
        .filter(text => (text.match(WORD)?.length ?? 0) >= WORDS_OF_AN_EXPLANATION && !ERROR_COPY.test(text))
        .map(text =>
          finding(
            'show-dont-explain',
            line,
            'explanatory copy: a screen should carry titles, labels and content only. Cut the sentence or fix the control so it needs no words.',
            { snippet: text.slice(0, 140) },
          ),
        ),
    )

const textsOn = (code: string): string[] =>
  [
    ...[...code.matchAll(BETWEEN_TAGS)].map(([, text]) => text),
    LINE_OF_PROSE.exec(code.trim())?.[0],
    COPY_PROPERTY.exec(code)?.[2],
  ].flatMap(text => text?.replace(/\s+/g, ' ').trim() ?? [])
