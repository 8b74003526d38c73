import { UpdateReadyPrompt, type UpdateReadyPromptProps } from './UpdateReadyPrompt'

const nothing = () => {}
const show = (state: Partial<UpdateReadyPromptProps>) => () => (
  <div style={{ height: 120, transform: 'translate(0)' }}>
    <UpdateReadyPrompt
      version="1.2.3"
      busy={false}
      onInstall={nothing}
      onDismiss={nothing}
      onOpenSettings={nothing}
      {...state}
    />
  </div>
)

export const Ready = show({})
export const Busy = show({ busy: true })
export const Failed = show({ error: 'No downloaded update is ready to install.' })
