import type { FocusEvent, KeyboardEvent } from 'react'
import { clockTime } from '../../../lib/base/text/timeTexts'
import { GENERAL_LIMIT_USD, subscriptionOf } from '../../../lib/memberRuns/spend/generalLimit'
import { spendLine } from '../../../lib/memberRuns/spend/spendLine'
import { DEFAULT_MEMBER, HOME_PLAYER } from '../../chat/desks/deskThreads'
import { useEngineChoice } from '../../chat/model'
import { cloudEngineOptions, engineDisplayLabel, engineOptions, useEnginesState } from '../../engines'
import { engineSwitchingOf, MEMBER_MODELS } from '../../engines/switching'
import { useWorkbench } from '../../frame'
import { useHomePlayerStatus } from '../../homePlayer/homeStatus'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { TextField } from '../../ui'
import { ChoiceField } from './ChoiceField'
import type { TeammateProps } from './TeammateDashboard'
import { orThrow, useOutcome } from './useOutcome'

/** Each setting is saved as soon as it is made. */
export function MemberSettingsScreen({ projectId, projectPath, member }: TeammateProps) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const { slug, name, deskId, alwaysOn } = member
  const { cloud, readiness, models, defaults } = useEnginesState(state => state)
  const choice = useEngineChoice(deskId)
  const engine = choice.backend ?? defaults.backend
  const provider = MEMBER_MODELS[engine]
  const { setMemberEngine, setMemberModel } = engineSwitchingOf(workbench)
  const { attempt, outcome } = useOutcome()
  const { state: home = 'unsupported' } = useHomePlayerStatus() ?? {}
  const localModel = { id: 'home', label: engineDisplayLabel('home'), ready: home === 'ready' } as const
  const subscription = subscriptionOf(engine)
  const isHired = slug !== DEFAULT_MEMBER && slug !== HOME_PLAYER

  const save = (work: () => Promise<unknown>) =>
    attempt('That could not be saved. Try again.', async () => {
      await work()
      await teamPanelOf(workbench).reloadProjectTeam(projectId)
      return 'Saved.'
    })
  const savedOnLeaving = (
    saved: string,
    send: (typed: string) => Promise<{ ok: boolean; error?: string }>,
  ) => ({
    defaultValue: saved,
    onBlur: ({ target: { value } }: FocusEvent<HTMLInputElement>) =>
      value.trim() !== saved && save(() => orThrow(send(value.trim()))),
    onKeyDown({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>) {
      if (nativeEvent.isComposing) return
      if (key === 'Escape') currentTarget.value = saved
      if (key === 'Enter') currentTarget.blur()
    },
  })

  if (slug === HOME_PLAYER) return null
  return (
    <section>
      <h3>Manage teammate</h3>
      {isHired && (
        <TextField
          label="Name"
          {...savedOnLeaving(name, typed =>
            bridge.renameProjectMember({ projectId, projectPath, slug, name: typed }),
          )}
        />
      )}
      <ChoiceField
        label="Engine"
        value={engine}
        options={[
          ...cloudEngineOptions(cloud),
          ...engineOptions(readiness),
          ...(home !== 'unsupported' || engine === 'home' ? [localModel] : []),
        ]}
        onChange={id => save(() => setMemberEngine(slug, id))}
      />
      {provider && (
        <ChoiceField
          label="Model"
          value={choice[`${provider}Model`]}
          options={models[provider]}
          onChange={id => save(() => setMemberModel(slug, id))}
        />
      )}
      {isHired && (
        <TextField
          label="Daily spend limit in US dollars"
          placeholder={
            subscription
              ? `No limit: your ${subscription} subscription`
              : `The general limit: $${GENERAL_LIMIT_USD}`
          }
          inputMode="decimal"
          hint={alwaysOn.spend && spendLine(alwaysOn.spend, { subscription, formatTime: clockTime })}
          {...savedOnLeaving(String(alwaysOn.dailyCapUsd ?? ''), typed =>
            bridge.setMemberSpendLimit({ projectPath, slug, dailyCapUsd: typed || null }),
          )}
        />
      )}
      {outcome}
    </section>
  )
}
