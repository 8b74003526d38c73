/** The offer to create the default project folder, for people without a project. */
import { useEffect, useReducer } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { useWorkbench } from '../../frame'
import { Button, useStableCallback } from '../../ui'
import { dovuvuruSetupReducer, SETUP_UNKNOWN, setupViewOf } from './model/reducers'
import { useAction } from './useAction'

export function useDovuvuruSetup() {
  const { bridge, navigation, projects } = useWorkbench()
  const [state, tell] = useReducer(dovuvuruSetupReducer, SETUP_UNKNOWN)
  const action = useAction()

  const check = useStableCallback(async () => {
    const id = crypto.randomUUID()
    tell({ type: 'check-started', id })
    const status = await bridge
      .getDovuvuruStatus()
      .catch(error => ({ ok: false, status: 'invalid', error: messageOf(error) }))
    tell({ type: 'check-finished', id, view: setupViewOf(status) })
  })
  useEffect(() => void check(), [check])

  const setUp = () =>
    action.run(async () => {
      const id = crypto.randomUUID()
      tell({ type: 'setup-started', id })
      try {
        const { project, error } = await bridge.setupDovuvuru()
        if (!project) return error || 'Dovuvuru could not be set up.'
        await projects.load()
        if (navigation.state.getState().place.mainView === 'dovuvuru')
          navigation.go({ mainView: 'dovuvuru', projectId: project.id })
        return undefined
      } finally {
        tell({ type: 'setup-finished', id })
        await check()
      }
    })

  return {
    ...state,
    error: action.error ?? state.error,
    isOffered: !['loading', 'ready'].includes(state.kind),
    setUp,
  }
}

export const SetupOffer = ({
  setup,
  onClose,
}: {
  setup: ReturnType<typeof useDovuvuruSetup>
  onClose: () => void
}) => (
  <section className="orb-stage-setup" aria-label="Set up Dovuvuru">
    <p>I can set up Dovuvuru for this project quickly.</p>
    {setup.error && <p role="alert">{setup.error}</p>}
    <footer>
      <code>{setup.projectPath}</code>
      <Button size="small" look="quiet" onClick={onClose}>
        Not now
      </Button>
      <Button
        size="small"
        look="primary"
        busy={setup.kind === 'setting-up'}
        busyLabel="Setting up…"
        onClick={setup.setUp}
      >
        Set up
      </Button>
    </footer>
  </section>
)
