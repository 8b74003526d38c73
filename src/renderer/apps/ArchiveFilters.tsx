import './entries.css'

interface ArchiveFiltersProps {
  label: string
  /** The label of the entries that aren't archived. */
  currentLabel: string
  entries: readonly { archived?: boolean }[]
  showsArchived: boolean
  onChange: (showsArchived: boolean) => void
}

export const ArchiveFilters = ({
  label,
  currentLabel,
  entries,
  showsArchived,
  onChange,
}: ArchiveFiltersProps) => (
  <fieldset className="apps-row apps-filters" aria-label={label}>
    {[false, true].map(archived => (
      <button
        key={String(archived)}
        type="button"
        className="apps-chip"
        aria-pressed={archived === showsArchived}
        onClick={() => onChange(archived)}
      >
        {archived ? 'Archived' : currentLabel} (
        {entries.filter(entry => Boolean(entry.archived) === archived).length})
      </button>
    ))}
  </fieldset>
)
