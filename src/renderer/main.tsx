/** The page of every window. */
import { createRoot } from 'react-dom/client'
import { App } from './frame/App'
import { BootErrorBoundary } from './frame/failures/BootErrorBoundary'
import { Unreachable } from './frame/opening/OpeningFailure'
import './look/theme.css'
import { restoreCachedInterface } from './look/interfacePalette'
import { restCaret } from './look/restingCaret'
import { applyThemePreference, watchSystemTheme } from './look/theme'
import { dropStrayPresses } from './ui/strayPresses'

applyThemePreference()
restoreCachedInterface()
watchSystemTheme()
restCaret()
dropStrayPresses()
createRoot(document.getElementById('root')!).render(
  <BootErrorBoundary>{window.tarquen ? <App bridge={window.tarquen} /> : <Unreachable />}</BootErrorBoundary>,
)
