/** The page of every window. */
import { createRoot } from 'react-dom/client'
import { App } from './frame/App'
import { BootErrorBoundary } from './frame/failures/BootErrorBoundary'
import { Unreachable } from './frame/opening/OpeningFailure'
import './theme/theme.css'
import { restoreCachedInterface } from './theme/interfacePalette'
import { applyThemePreference, watchSystemTheme } from './theme/theme'

applyThemePreference()
restoreCachedInterface()
watchSystemTheme()
createRoot(document.getElementById('root')!).render(
  <BootErrorBoundary>{window.tarquen ? <App bridge={window.tarquen} /> : <Unreachable />}</BootErrorBoundary>,
)
