/** A script that writes one account into the page's sign-in form. It returns only whether it did. */
export const fillScript = (origin: string, username: string, password: string): string =>
  `(${fillSignInForm})(...${JSON.stringify([origin, username, password])})`

// A field named "action" would hide the form's own `action`, so that is read through the prototype.
const fillSignInForm = String.raw`(origin, username, password) => {
  if (location.origin !== origin || window !== top) return false
  const usable = [...document.querySelectorAll('input')].filter(
    input =>
      !input.matches(':disabled') &&
      !input.readOnly &&
      input.getClientRects().length > 0 &&
      getComputedStyle(input).visibility === 'visible',
  )
  const [passwordField, ...others] = usable.filter(input => input.type === 'password')
  // Such a form signs up, or changes a password.
  if (others.length > 0 || passwordField?.autocomplete.includes('new-password')) return false

  const asksForName = ({ type, autocomplete, name, id }) =>
    type === 'email' ||
    (type === 'text' && (/username|email/.test(autocomplete) || /user|email|login/i.test(name + ' ' + id)))
  const candidates = usable.filter(input => (!passwordField || input.form === passwordField.form) && asksForName(input))
  const nameField = candidates.length === 1 ? candidates[0] : undefined

  if ((passwordField && /[\r\n]/.test(password)) || (nameField && /[\r\n]/.test(username))) return false
  if (!passwordField && !(nameField && username)) return false
  const { form } = passwordField ?? nameField
  const action = form && Reflect.get(HTMLFormElement.prototype, 'action', form)
  if (form && !(URL.canParse(action) && new URL(action).origin === origin)) return false

  const write = (input, value) => {
    Reflect.set(HTMLInputElement.prototype, 'value', value, input)
    for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }))
  }
  if (nameField && username) write(nameField, username)
  // The page's scripts have seen the user name typed, and may have changed the field.
  if (passwordField?.isConnected && passwordField.type === 'password' && location.origin === origin)
    write(passwordField, password)
  return true
}`
