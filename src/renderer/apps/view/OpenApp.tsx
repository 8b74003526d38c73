import { ViewErrorBoundary } from '../../frame/failures/ViewErrorBoundary'
import { Button } from '../../ui'
import { type AppScreenProps, builtInScreens } from '../builtInApps'
import { LocalCatalogApp } from '../local/LocalCatalogApp'
import { AppIcon } from './AppIcon'
import { BlocksApp, BlocksAppTools } from './BlocksApp'
import './view.css'

/** Any app below its bar. If a screen fails, the way back still works. */
export function OpenApp({ takesFocus, ...props }: AppScreenProps & { takesFocus?: boolean }) {
  const { app, projectPath, onBack } = props
  const Screen = app.render === 'local' ? LocalCatalogApp : (builtInScreens[app.native ?? ''] ?? BlocksApp)
  return (
    <div key={`${app.slug}:${projectPath}`} className="apps-open" data-open-app={app.slug}>
      <header>
        <Button look="quiet" size="small" autoFocus={takesFocus} onClick={onBack}>
          ← All apps
        </Button>
        <AppIcon app={app} />
        <h1>{app.name}</h1>
        {Screen === BlocksApp && <BlocksAppTools {...props} />}
      </header>
      <div className="apps-room">
        <ViewErrorBoundary view="apps">
          <Screen {...props} />
        </ViewErrorBoundary>
      </div>
    </div>
  )
}
