import { House } from 'lucide-react'
import { useStore } from 'zustand'
import { SidebarNavRow, useWorkbench } from '../frame'
import { unseenResultsOf } from './unseenResults'

/** A stage that was left shows no late answers, so the row leads to their chats, one with each press. */
export function UnseenResultsRow() {
  const workbench = useWorkbench()
  const state = unseenResultsOf(workbench)
  const { unseenResults } = useStore(state)
  const [oldest, ...rest] = unseenResults
  if (!oldest) return null
  return (
    <SidebarNavRow
      icon={<House />}
      label="Dovuvuru answered"
      navKey="dovuvuru"
      badge={unseenResults.length}
      onClick={() => {
        state.setState({ unseenResults: rest })
        workbench.navigation.go({ mainView: 'chat', ...oldest })
      }}
    />
  )
}
