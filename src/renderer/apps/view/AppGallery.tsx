import type { AppDescriptor } from '../../../types'
import { AppIcon } from './AppIcon'
import './view.css'

export interface AppGalleryProps {
  apps: readonly AppDescriptor[]
  /** The slug of the card that is focused at first. */
  focused?: string
  onOpen: (app: AppDescriptor) => void
}

export function AppGallery({ apps, focused, onOpen }: AppGalleryProps) {
  const section = (title: string, shown: readonly AppDescriptor[]) =>
    shown.length > 0 && (
      <section className="apps-shelf" aria-label={title}>
        <h2>{title}</h2>
        <div>
          {shown.map(app => (
            <button
              key={app.slug}
              type="button"
              className="apps-tile"
              data-app-card={app.slug}
              // biome-ignore lint/a11y/noAutofocus: the person comes back from this very app
              autoFocus={app.slug === focused}
              onClick={() => onOpen(app)}
            >
              <AppIcon app={app} />
              <b>{app.name}</b>
              <small>{app.description}</small>
            </button>
          ))}
        </div>
      </section>
    )
  return (
    <>
      {section(
        'Your apps',
        apps.filter(({ stage }) => stage !== 'experimental'),
      )}
      {section(
        'Experimental',
        apps.filter(({ stage }) => stage === 'experimental'),
      )}
    </>
  )
}
