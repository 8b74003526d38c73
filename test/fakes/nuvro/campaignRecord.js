/** Whole records, as the tool shows them, from the fields that matter to the caller. */

/** @returns {import('../../../src/types').CampaignView} */
export const campaignRecord = (fields = {}) => ({
  ...{
    id: 'cmp-beans',
    title: 'Why do the beans wilt?',
    judge: 'node --test findings.test.js',
    owner: 'builder',
  },
  ...{ standing: false, bet: null, parent: null, home: 'local', created_from: null },
  seats: [{ member: 'validator' }],
  state: 'resting',
  stop_reason: null,
  answer: { text: null, confidence: 'low' },
  budget: { total: 20, spent: 0, reserved: 0, available: 20 },
  ...{ asks: [], missions: [], judge_runs: 0, judge_due: false, last_judge: null, warnings: [] },
  ...fields,
})

/** @returns {import('../../../src/types').CampaignMission} */
export const missionRecord = (fields = {}) => ({
  ...{ id: 'm1', member: 'builder', status: 'ended', outcome: null },
  ...{ cost_usd: null, estimate_usd: null, steps: 0, kept: 0, reverted: 0 },
  ...fields,
})
