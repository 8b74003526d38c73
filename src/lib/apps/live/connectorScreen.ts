/** The screen of an external CRM. It offers to connect only if that can work. */
import type { AppExperience } from '../../../types'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { normalizeExperience } from '../screen/normalizeExperience'
import { commands, labelledSample, note, type Seed, seedBlock } from './blocks'

const CONNECTOR_NAMES = new Map([['hubspot', 'HubSpot']])
/** Each must be an id that `startIntegration` accepts. */
const CONNECTABLE_CONNECTORS = ['hubspot']

export function buildConnectorExperience(connector: string, connected: boolean, seed: Seed): AppExperience {
  const name = CONNECTOR_NAMES.get(connector) ?? (capitalizeLabel(connector) || 'CRM')
  const agents = seedBlock(seed, 'agents')
  const screenOf = (...entry: unknown[]) => normalizeExperience({ entry, details: seed?.details })!

  if (connected)
    return screenOf(
      note(`${name} is connected. These commands run against your live pipeline.`, 'success'),
      commands('Commands', {
        'Pull my open deals': `Using my connected ${name} account, pull my open deals live — stage, amount, owner, last contact — and list them by stage. Use the real data; do not invent deals.`,
        'Who needs follow-up today?': `From my live ${name} pipeline, tell me the deals most in need of follow-up today and the one-line reason for each, based on stage and last-contact date.`,
        'Draft outreach to stalled deals': `Find deals in my live ${name} pipeline with no activity in over a week and draft a ready-to-send follow-up email for each.`,
      }),
      agents,
      note(
        `Your real deals render here once the ${name} data route is live; until then the commands above pull them through the agent.`,
      ),
    )

  if (CONNECTABLE_CONNECTORS.includes(connector))
    return screenOf(
      note(
        `Connect your ${name} to make this your real pipeline — contacts, deals, and follow-ups you can email straight from here.`,
      ),
      { type: 'actions', title: 'Get started', actions: [{ label: `Connect ${name}`, connect: connector }] },
      ...labelledSample(seed, 'Sample pipeline below — connect to replace it with yours.'),
      agents,
    )

  return screenOf(
    note(
      `A native ${name} connection isn't available yet. Showing a sample — or point this app at your local agent-crm.`,
      'warn',
    ),
    seedBlock(seed, 'list'),
    agents,
  )
}
