import { AppExperienceView } from '../../apps/screen/AppExperienceView'
import { useAppScreen } from '../../apps/view/useAppScreen'
import { CrmDeskLoading, CrmStateScreen } from './CrmStateScreens'

/** The CRM app's live screen, with working forms and lists. */
export function LocalCrmScreen({
  projectPath,
  onAsk,
}: {
  projectPath?: string
  onAsk?: (text: string) => void
}) {
  const { answer, callbacks } = useAppScreen('crm', projectPath)
  if (!answer) return <CrmDeskLoading />
  if (!answer.experience)
    return (
      <CrmStateScreen
        title="Your contacts could not be read"
        action={{ children: 'Try again', onClick: callbacks.onRefresh }}
      >
        {answer.error}
      </CrmStateScreen>
    )
  return (
    <div className="integrations-crm-local">
      <AppExperienceView experience={answer.experience} {...callbacks} onAction={onAsk} />
    </div>
  )
}
