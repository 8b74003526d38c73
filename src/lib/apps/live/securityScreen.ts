/** Whether a code base is ready for a release, according to the newest readiness audit. */
import type { AppExperience } from '../../../types'
import { quotedData } from '../../base/text/quotedData'
import { normalizeExperience } from '../screen/normalizeExperience'
import type { SecurityPacket } from './auditSnapshots'
import { commands, note, type Seed, seedBlock } from './blocks'

const SCRIPT = 'scripts/security-readiness-audit.js'
const LONGEST_SUBTITLE = 90
const BLOCKER = { kind: 'Blocker', status: 'failing', accent: '#fb7185' }
const WARNING = { kind: 'Warning', status: 'warning', accent: '#f0a13a' }

const COMMANDS = {
  'Run a full audit': `Run \`${SCRIPT} --json\`, read the packet, and give me the prioritized fix list — blockers first, then warnings — with the exact change for each.`,
  'Fix the top blocker':
    'Read the latest security-readiness audit, take the highest-severity blocker, implement the fix in the smallest safe diff, and re-run the audit to prove it clears.',
  'Audit a client repo':
    'Run a security readiness audit on a repo path I give you and produce a client-ready report: posture score, blockers with severity and remediation, and an executive summary. This is a billable engagement.',
}

export function buildSecurityExperience(packet: SecurityPacket | null, seed: Seed): AppExperience | null {
  if (!packet) return null
  const { isGreen, total, passed, blockers, warnings } = packet
  const findings = [
    ...blockers.map(finding => ({ ...finding, ...BLOCKER })),
    ...warnings.map(finding => ({ ...finding, ...WARNING })),
  ].map((finding, index) => ({ ...finding, id: `sec-${index}` }))

  return normalizeExperience({
    entry: [
      {
        type: 'gauge',
        label: 'Security posture',
        value: Math.round((passed / Math.max(total, 1)) * 100),
        max: 100,
        caption: `${passed} of ${total} readiness checks passing · ${blockers.length} blocker(s) · ${warnings.length} warning(s).`,
      },
      isGreen
        ? note(
            `No blockers — security readiness gate is green. This is the real audit (${SCRIPT}), not a checklist.`,
            'success',
          )
        : note(`${blockers.length} blocker(s) must clear before release. Tap one below for the fix.`, 'warn'),
      {
        type: 'chart',
        kind: 'donut',
        title: 'Checks by status',
        series: [
          {
            points: [
              { label: 'Passing', value: passed },
              { label: 'Blockers', value: blockers.length },
              { label: 'Warnings', value: warnings.length },
            ],
          },
        ],
      },
      commands('Commands', COMMANDS),
      findings.length > 0 && {
        type: 'list',
        title: 'Findings — tap for the fix',
        items: findings.map(({ id, name, detail, kind, accent }) => ({
          id,
          title: name || id,
          subtitle: detail.slice(0, LONGEST_SUBTITLE),
          meta: kind,
          accent,
        })),
      },
      seedBlock(seed, 'agents'),
      note(
        'Business app — run this audit for client repos and bill the engagement. Posture history and per-check trends populate as you re-run it.',
      ),
    ],
    details: Object.fromEntries(
      findings.map(({ id, name, detail, kind, status }, index) => {
        const prompt = `A security readiness check doesn’t pass. Implement the smallest safe fix and re-run \`${SCRIPT}\` to confirm it clears.`
        const about = quotedData('The check that is meant', { name, status, detail })
        const block = {
          type: 'detail',
          title: name || `Check ${index + 1}`,
          subtitle: kind,
          fields: [{ label: 'Status', value: status }],
          note: detail || 'No detail provided.',
          actions: [{ label: 'Fix this', prompt, about }],
        }
        return [id, [block]]
      }),
    ),
  })
}
