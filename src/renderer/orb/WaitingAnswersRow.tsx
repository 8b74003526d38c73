import { House } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { sum } from '../../lib/base/statistics'
import { SidebarNavRow, usePlace, useWorkbench } from '../frame'
import { onParkedChange, readParkedAnswers } from './parkedAnswers'

/** Links to the stages with waiting answers, except the visible one, which offers its own. */
export function WaitingAnswersRow() {
  const { navigation, projects } = useWorkbench()
  const list = useStore(projects.state, state => state.list)
  const onShow = usePlace(({ mainView, projectId }) => (mainView === 'dovuvuru' ? projectId : ''))
  const waitingFor = (projectId: string) => readParkedAnswers(projectId, Date.now()).length
  const others = list?.filter(({ id }) => id !== onShow) ?? []
  const count = useSyncExternalStore(onParkedChange, () => sum(others.map(({ id }) => waitingFor(id))))
  if (count === 0) return null
  return (
    <SidebarNavRow
      icon={<House />}
      label="Dovuvuru answered"
      navKey="dovuvuru"
      badge={count}
      onClick={() =>
        navigation.go({ mainView: 'dovuvuru', projectId: others.find(({ id }) => waitingFor(id) > 0)?.id })
      }
    />
  )
}
