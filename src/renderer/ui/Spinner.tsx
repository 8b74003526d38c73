import './spinner.css'

/**
 * Something is under way. With a label it says so by itself; without one, the words beside it do.
 * The self-tests know it by `animate-spin`.
 */
export const Spinner = ({ label }: { label?: string }) => (
  <span
    className="ui-spinner animate-spin"
    {...(label ? { role: 'status', 'aria-label': label } : { 'aria-hidden': true })}
  />
)
