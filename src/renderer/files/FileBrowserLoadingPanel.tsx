import { SectionLoading } from '../ui'

export const FileBrowserLoadingPanel = () => (
  <section className="files-browser" aria-busy="true" aria-label="Loading files">
    <div className="files-toolbar" />
    <SectionLoading />
  </section>
)
