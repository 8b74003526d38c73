import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { Dialog, lazyView, SectionLoading } from '../../ui'
import { accountOf } from '../accountOf'

const OperatorProfileScreen = lazyView(
  async () => (await import('./OperatorProfileScreen')).OperatorProfileScreen,
  <SectionLoading />,
)

export function ProfileDialog() {
  const account = accountOf(useWorkbench())
  const isOpen = useStore(account.state, state => state.isProfileOpen)
  return (
    <Dialog title="Profile" open={isOpen} onOpenChange={account.showProfile}>
      <OperatorProfileScreen />
    </Dialog>
  )
}
