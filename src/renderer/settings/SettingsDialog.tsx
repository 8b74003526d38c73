import { Dialog, lazyView, SectionLoading, Slot } from '../ui'
import './settingsDialog.css'

const content = [lazyView(async () => (await import('./Settings')).Settings, <SectionLoading />)]

export const SettingsDialog = ({ onClose }: { onClose: () => void }) => (
  <Dialog open className="settings-dialog" label="Settings" title="Settings" onOpenChange={onClose}>
    <Slot items={content} />
  </Dialog>
)
