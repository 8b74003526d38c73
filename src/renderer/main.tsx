/** The page of every window. */
import { createRoot } from 'react-dom/client'
import { FirstScreen } from './frame/FirstScreen'
import './theme/theme.css'
import { applyThemePreference, watchSystemTheme } from './theme/theme'

applyThemePreference()
watchSystemTheme()
createRoot(document.getElementById('root')!).render(<FirstScreen />)
