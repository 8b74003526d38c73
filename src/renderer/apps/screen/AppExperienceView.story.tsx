import { AppExperienceView } from './AppExperienceView'
import { sampleScreen } from './sampleScreen'

const screen = sampleScreen(5000)

export const EveryBlock = () => (
  <AppExperienceView
    experience={screen}
    onAction={console.log}
    onEmail={console.log}
    onMutate={async () => ({ ok: true })}
    onMakeView={async () => ({ ok: true, slug: 'best', name: 'Best fit', count: 2 })}
  />
)
