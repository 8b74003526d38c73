import { useRef } from 'react'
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
import { TextField, type TextFieldProps, useLeftByKey } from '../../ui'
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

  if (slug === HOME_PLAYER) return null
  return (
    <section>
      <h3>Manage teammate</h3>
      {isHired && (
        <SavedField
          label="Name"
          saved={name}
          onLeave={typed =>
            save(() => orThrow(bridge.renameProjectMember({ projectId, projectPath, slug, name: typed })))
          }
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
        <SavedField
          label="Daily spend limit in US dollars"
          placeholder={
            subscription
              ? `No limit: your ${subscription} subscription`
              : `The general limit: $${GENERAL_LIMIT_USD}`
          }
          inputMode="decimal"
          hint={alwaysOn.spend && spendLine(alwaysOn.spend, { subscription, formatTime: clockTime })}
          saved={String(alwaysOn.dailyCapUsd ?? '')}
          onLeave={typed =>
            save(() => orThrow(bridge.setMemberSpendLimit({ projectPath, slug, dailyCapUsd: typed || null })))
          }
        />
      )}
      {outcome}
    </section>
  )
}

interface SavedFieldProps extends TextFieldProps {
  saved: string
  /** Hears a changed text when the person leaves the field. */
  onLeave: (typed: string) => void
}

function SavedField({ saved, onLeave, ...field }: SavedFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  function leave({ value }: HTMLInputElement): void {
    const typed = value.trim()
    if (typed !== saved) onLeave(typed)
  }
  useLeftByKey(input, leave)
  return (
    <TextField
      {...field}
      ref={input}
      defaultValue={saved}
      onBlur={({ target }) => leave(target)}
      onKeyDown={({ key, currentTarget }) => {
        if (key === 'Escape') currentTarget.value = saved
        if (key === 'Enter') currentTarget.blur()
      }}
    />
  )
}
