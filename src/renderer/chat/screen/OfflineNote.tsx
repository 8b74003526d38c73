import { useIsOnline } from '../../ui/connectivity'

export function OfflineNote() {
  return useIsOnline() ? null : (
    <p role="status">You are offline. Engines answer again when you’re connected.</p>
  )
}
