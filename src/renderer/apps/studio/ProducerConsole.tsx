import { useAppDeskChats } from '../../chat/desks'
import { readLifeAppEngine } from '../../engines/lifeApps/lifeAppEngine'
import { useWorkbench } from '../../frame'
import { DeskChatToggle, LifeAppFrame } from '../../integrations/LifeAppFrame'
import { onThisComputer } from '../../ui/machine'
import { OperatorPanel } from './operator/OperatorPanel'
import { SessionPanel } from './session/SessionPanel'
import { SketchPanel } from './sketch/SketchPanel'
import './studio.css'

/** The screen of Studio. The operator's chat opens beside it. */
export function ProducerConsole() {
  const { studio } = useWorkbench().bridge
  const { ask } = useAppDeskChats()
  return (
    <LifeAppFrame desk="studio">
      <div className="apps-studio" data-studio="">
        <div className="apps-page">
          <header className="apps-studio-row">
            <div data-gap="">
              <small>{onThisComputer('Bass parts, with Ableton on this Mac')}</small>
              <h2>
                Draw it, hear it.
                <span>Keep only what moves you.</span>
              </h2>
            </div>
            <DeskChatToggle desk="studio" />
          </header>
          <SketchPanel studio={studio} />
          <SessionPanel studio={studio} />
          <OperatorPanel onSend={text => ask('studio', text, readLifeAppEngine())} />
        </div>
      </div>
    </LifeAppFrame>
  )
}
