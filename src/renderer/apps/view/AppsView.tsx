import { useState } from 'react'
import type { AppDescriptor } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, SectionLoading } from '../../ui'
import { builtInPlaces } from '../builtInApps'
import { useAppsNavigation } from '../navigation/useAppsNavigation'
import { AppGallery } from './AppGallery'
import { appsModelOf, useAppList } from './appList'
import { MakeAnAppPanel } from './MakeAnAppPanel'
import { OpenApp } from './OpenApp'
import './view.css'

export function AppsView() {
  const projectPath = useActiveProject()?.path ?? ''
  return <ProjectApps key={projectPath} projectPath={projectPath} />
}

function ProjectApps({ projectPath }: { projectPath: string }) {
  const workbench = useWorkbench()
  const { navigation } = workbench
  const model = appsModelOf(workbench)
  const list = useAppList(projectPath)
  const { slug, hydrated, select } = useAppsNavigation(projectPath)
  /** When the person leaves an app, its card is focused again. */
  const [pressed, setPressed] = useState<string>()

  function open(app: AppDescriptor) {
    const goThere = builtInPlaces[app.native ?? '']
    if (goThere) return goThere(workbench)
    setPressed(app.slug)
    select(app.slug)
  }

  if (!list || !hydrated)
    return (
      <div className="apps-room">
        <SectionLoading />
      </div>
    )
  const selected = list.apps.find(app => app.slug === slug)
  if (selected)
    return (
      <OpenApp
        app={selected}
        projectPath={projectPath || undefined}
        takesFocus={pressed === slug}
        onBack={() => select(null)}
      />
    )
  return (
    <div className="apps-room" data-apps-view="">
      <div className="apps-page apps-home">
        <header>
          <h1>Apps</h1>
          <p>Small tools for you and your team, and lists of your own.</p>
        </header>
        <MakeAnAppPanel
          projectPath={projectPath}
          onCreated={app => model.created(projectPath, app)}
          onMade={open}
        />
        {list.message && (
          <p className="apps-note apps-row" data-tone="warn" role="alert">
            {list.message}
            <Button size="small" onClick={() => void model.readList(projectPath)}>
              Try again
            </Button>
          </p>
        )}
        <AppGallery apps={list.apps} focused={pressed} onOpen={open} />
        <footer>
          <Button look="quiet" size="small" onClick={() => navigation.go({ mainView: 'nuvroGallery' })}>
            Component gallery →
          </Button>
        </footer>
      </div>
    </div>
  )
}
