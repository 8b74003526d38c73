import { nameOf, plain, scoreOf } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignDetail, CampaignView } from '../../../../types'
import { asLabel, budgetSentence, dollars, standingOf } from '../model/wording'
import { MissionMark } from './CampaignList'
import { TestMeter } from './TestMeter'

export function CampaignFacts({ campaign }: { campaign: CampaignView }) {
  const { judge, bet, answer, budget } = campaign
  const facts = {
    Test: (
      <>
        <TestMeter campaign={campaign} />
        <code>{judge}</code>
      </>
    ),
    Hypothesis: bet?.text,
    'Disproved if': bet?.wrong_if,
    // The meter shows a mere score.
    Result: !scoreOf(answer.text) && plain(answer.text),
    Budget: budgetSentence(budget),
  }
  return (
    <dl className="apps-zero-facts">
      {Object.entries(facts).map(
        ([name, fact]) =>
          fact && (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{fact}</dd>
            </div>
          ),
      )}
    </dl>
  )
}

/** Newest first. */
export function CampaignMissions({ view: { campaign, missions: notes } }: { view: CampaignDetail }) {
  const rows = campaign.missions.map((mission, at) => {
    const { objective, report } = notes.find(({ id }) => id === mission.id) ?? {}
    const facts = [nameOf(mission.member), standingOf(mission), mission.cost_usd && dollars(mission.cost_usd)]
    return (
      <li key={mission.id}>
        <MissionMark mission={mission} />
        <span>{asLabel(objective) || `Mission ${at + 1}`}</span>
        <small>{[objective && `Mission ${at + 1}`, ...facts].filter(Boolean).join(' · ')}</small>
        {(report || mission.reason) && <small>{report || mission.reason}</small>}
      </li>
    )
  })
  return (
    <section aria-label="Missions">
      <h3>Missions · {rows.length}</h3>
      {rows.length > 0 ? (
        <ol className="apps-zero-missions">{rows.reverse()}</ol>
      ) : (
        <small>The lead plans the first one when the work begins.</small>
      )}
    </section>
  )
}
