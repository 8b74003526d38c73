import { useEffect, useRef, useState } from 'react'
import { refuse } from '../../../lib/base/answers'
import { messageOf } from '../../../lib/base/errors'
import type { AppScreenAnswer, Result } from '../../../types'
import { AppExperienceView } from '../../apps/screen/AppExperienceView'
import { useWorkbench } from '../../frame'
import { useStableCallback } from '../../ui'
import { CrmDeskLoading, CrmStateScreen } from './CrmStateScreens'

/** The CRM app's live screen, with its forms and its lists at work. */
export function LocalCrmScreen({
  projectPath,
  onAsk,
}: {
  projectPath?: string
  onAsk?: (text: string) => void
}) {
  const { bridge } = useWorkbench()
  const [answer, setAnswer] = useState<AppScreenAnswer>()
  const latestLoad = useRef(0)
  const load = useStableCallback(async () => {
    const thisLoad = ++latestLoad.current
    const loaded = await bridge
      .getAppExperience('crm', projectPath)
      .catch(error => ({ ...refuse(messageOf(error)), experience: null }))
    if (thisLoad === latestLoad.current) setAnswer(loaded)
  })
  useEffect(() => void load(), [load])

  async function thenReload<Done extends Result>(done: Done): Promise<Done> {
    if (done.ok) await load()
    return done
  }

  if (!answer) return <CrmDeskLoading />
  if (!answer.experience)
    return (
      <CrmStateScreen
        title="Your contacts could not be read"
        action={{ children: 'Try again', onClick: load }}
      >
        {answer.error}
      </CrmStateScreen>
    )
  return (
    <div className="integrations-crm-local">
      <AppExperienceView
        experience={answer.experience}
        onAction={onAsk}
        onRefresh={load}
        onEmail={address => void bridge.openExternal(`mailto:${address}`)}
        onMutate={change => bridge.crmMutate({ ...change, projectPath }).then(thenReload)}
        onMakeView={async request => {
          const { count, ...made } = await bridge.crmMakeView({ request, projectPath }).then(thenReload)
          return { ...made, count: count ?? undefined }
        }}
      />
    </div>
  )
}
