import './mark.css'

/** Nuvro's face: a small sun. */
export const Mark = () => <span className="account-mark" aria-hidden="true" />
