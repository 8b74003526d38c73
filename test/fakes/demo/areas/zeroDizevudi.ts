import { campaignRecord, missionRecord } from '../../nuvro/campaignRecord.js'
import type { DemoArea } from '../area'

/** One campaign that waits for an answer, and whose runs are slow enough to watch. */
export const demo: DemoArea = {
  lay({ project, now, write }) {
    const campaign = campaignRecord({
      title: 'Why do the beans wilt by noon?',
      owner: 'ada',
      bet: {
        text: 'The morning water runs off before it reaches the roots.',
        wrong_if: 'Slower watering changes nothing.',
      },
      state: 'needs_you',
      asks: [{ id: 'ask-1', question: 'May we water one bed at night for a week, to compare?' }],
      missions: [missionRecord({ member: 'ada', outcome: 'kept', cost_usd: 0.75 })],
      answer: { text: 'pass 1, fail 2', confidence: 'low' },
      budget: { total: 20, spent: 0.75, reserved: 0, available: 19.25 },
      judge_runs: 2,
      last_judge: { passed: false },
    })
    write(`garden/nuvro/campaigns/${campaign.id}/campaign.json`, campaign)
    const entry = { id: campaign.id, folder: project.path, createdAt: new Date(now).toISOString(), seen: [] }
    write('.tarquen/zero-dizevudi.json', { version: 2, campaigns: [entry] })
  },
  start: () => ({ FAKE_CAMPAIGN_STEP_MS: '2500' }),
}
