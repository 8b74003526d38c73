import './loadingScene.css'

/** One quiet line while a section or a panel loads. */
export const SectionLoading = ({ className = '' }: { className?: string }) => (
  <div className={`ui-section-loading ${className}`} role="status" aria-busy="true">
    Loading…
  </div>
)
