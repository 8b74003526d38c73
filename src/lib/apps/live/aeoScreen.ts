/** How likely answer engines are to cite the person's sites, according to real audits. */
import type { AppExperience } from '../../../types'
import { DEFAULT_APP_URL, DEFAULT_WEB_BASE } from '../../application/settings'
import { sum } from '../../base/statistics'
import { normalizeExperience } from '../screen/normalizeExperience'
import type { AeoTarget } from './auditSnapshots'
import { commands, note, type Seed, seedBlock } from './blocks'

const AEO_ACCENT = '#6366f1'
const GREEN = '#34d399'
const ROSE = '#fb7185'
const SLATE = '#94a3b8'
const SCRIPT = 'scripts/aeo-audit.js'
const OWN_SITES = [DEFAULT_WEB_BASE, DEFAULT_APP_URL].map(site => new URL(site).host)

const COMMANDS = {
  'Audit a domain': `Run \`${SCRIPT} <domain> --json\` on a domain I name, then read the result and tell me the top 3 fixes that would raise the score the most, with the exact content to add.`,
  'Write an AEO page': `Use the aeo skill to draft an AEO-optimized page for a topic I give you — front-loaded claim, canonical "X is Y" definition, Q&A H2s, declarative stats with sources, a comparison table, and FAQPage + Article JSON-LD. Then score it with \`${SCRIPT} --file <draft> --json\`.`,
  'Probe AI citation share':
    "Probe whether ChatGPT, Claude, and Gemini cite my brand for my target queries: for each engine and query, search/ask and record whether my domain is cited. Summarize citation share by engine and which queries I'm losing. Use real lookups; do not invent citations.",
  [`Improve ${OWN_SITES.join(' & ')}`]: `Read the latest AEO audits in ~/.tarquen/aeo and generate the concrete fixes (llms.txt, FAQPage JSON-LD, a canonical definition, Q&A headings, a comparison table) for ${OWN_SITES.join(' and ')}. Write them to disk and re-score the drafts to prove the lift.`,
}

export function buildAeoExperience(targets: AeoTarget[], seed: Seed): AppExperience | null {
  if (targets.length === 0) return null
  const average = Math.round(sum(targets.map(({ score }) => score)) / targets.length)
  return normalizeExperience({
    entry: [
      { type: 'stat', label: 'Domains tracked', value: targets.length, accent: AEO_ACCENT },
      { type: 'stat', label: 'Avg AEO score', value: `${average}/100` },
      { type: 'stat', label: 'Engines targeted', value: 'ChatGPT · Claude · Gemini' },
      note(
        `Live AEO audit — measured against your real sites with ${SCRIPT}. AEO is not SEO: this scores whether an LLM will quote you when a human asks, across ${targets.length} domain(s).`,
        'success',
      ),
      {
        type: 'chart',
        kind: 'bar',
        title: 'AEO score by domain (live)',
        caption: 'Out of 100. Tap a domain below to see the per-signal breakdown.',
        series: [
          series(
            'AEO score',
            AEO_ACCENT,
            targets.map(({ target, score }) => [target, score]),
          ),
        ],
      },
      ...liftBlocks(targets),
      commands('Commands', COMMANDS),
      {
        type: 'list',
        title: 'Domains — tap for the breakdown',
        items: targets.map(({ target, url, score }) => ({
          id: idOf(target),
          title: target,
          subtitle: url,
          meta: `${score}/100`,
          accent: score >= 70 ? GREEN : score >= 50 ? AEO_ACCENT : ROSE,
        })),
      },
      seedBlock(seed, 'agents'),
      note(
        "Business app — each AEO audit is metered in Nuvro credits. Run them for your own domains, or sell them: audit a client's site, hand them the report, bill the run.",
      ),
    ],
    details: Object.fromEntries(targets.map(audit => [idOf(audit.target), breakdown(audit)])),
  })
}

function liftBlocks(targets: AeoTarget[]): unknown[] {
  const lifts = targets.flatMap(({ target, lift }) => (lift ? { target, ...lift } : []))
  if (lifts.length === 0) return []
  const lines = lifts.map(({ target, before, after }) => {
    // Removes the rounding error of decimal scores.
    const difference = Number((after - before).toFixed(6))
    return `${target}: ${before}→${after} (${difference < 0 ? '' : '+'}${difference})`
  })
  return [
    {
      type: 'chart',
      kind: 'bar',
      title: 'AEO improvement — live homepage → optimized draft',
      caption:
        'Before = the LIVE homepage today. After = the same auditor re-scoring the AEO-optimized draft (in nuvro/aeo/drafts) — real auditor output, but the draft is NOT YET DEPLOYED. The win is real once the draft ships to the site.',
      series: [
        series(
          'Before (live)',
          SLATE,
          lifts.map(({ target, before }) => [target, before]),
        ),
        series(
          'After (draft)',
          GREEN,
          lifts.map(({ target, after }) => [target, after]),
        ),
      ],
    },
    note(
      `Potential lift (draft, not yet live) — ${lines.join(' · ')}. Ship the draft to the site, then re-audit to bank it.`,
      'warn',
    ),
  ]
}

function breakdown({ target, url, brand, score, max, llmsTxt, signals, history }: AeoTarget): unknown[] {
  const failing = signals.filter(({ ok }) => !ok)
  const weak = failing.map(({ label }) => label).join(', ') || 'none'
  return [
    {
      type: 'gauge',
      label: `${target} — AEO score`,
      value: score,
      max,
      accent: AEO_ACCENT,
      caption: `Brand "${brand}", ${llmsTxt ? 'llms.txt present' : 'no llms.txt'}. ${failing.length} of ${signals.length} signals need work.`,
    },
    signals.length > 0 && {
      type: 'chart',
      kind: 'bar',
      title: 'Signal breakdown',
      caption: 'Points earned per AEO signal (the bar height is the gap to close).',
      series: [
        series(
          'Points',
          AEO_ACCENT,
          signals.map(({ label, points }) => [label.split(' ')[0]!, points]),
        ),
      ],
    },
    history.length > 1 && {
      type: 'chart',
      kind: 'line',
      title: 'Score over time',
      series: [
        series(
          target,
          AEO_ACCENT,
          history.map(({ at, score }) => [at.slice(5, 10), score]),
        ),
      ],
    },
    failing.length > 0 && {
      type: 'list',
      title: 'Fix these to get cited',
      items: failing.map(({ label, evidence, points, max }, index) => ({
        id: `${idOf(target)}-fix-${index}`,
        title: label,
        subtitle: evidence,
        meta: `${points}/${max}`,
      })),
    },
    commands('Act', {
      [`Generate the fixes for ${target}`]: `For ${url}, the live AEO audit scored ${score}/100. The weak signals are: ${weak}. Generate the exact content to fix each one — a canonical definition, Q&A headings, declarative stats with sources, a comparison table, and FAQPage + Article JSON-LD — then re-score the draft with \`${SCRIPT} --file <draft> --json\` to prove the lift.`,
    }),
  ]
}

const idOf = (target: string) => `aeo-${target.replace(/[^a-z\d]/gi, '-')}`

const series = (name: string, color: string, points: [label: string, value: number][]) => ({
  name,
  color,
  points: points.map(([label, value]) => ({ label, value })),
})
