import './spinner.css'

/** Something is under way. With a label it says so by itself; without one, the words beside it do. */
export const Spinner = ({ label }: { label?: string }) => (
  <span
    className="ui-spinner"
    {...(label ? { role: 'status', 'aria-label': label } : { 'aria-hidden': true })}
  />
)
