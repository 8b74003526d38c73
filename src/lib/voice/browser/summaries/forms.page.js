/** Lists the page's form fields. A password never leaves the page, nor does a value that looks like a secret. */
import {
  all,
  attribute,
  clean,
  cut,
  isDisabled,
  isReadOnly,
  isRequired,
  isSensitive,
  isVisible,
  labelOf,
  SHORT_FIELD_LABEL,
  tagAndRole,
} from '../page/elements.page.js'
import {
  checkedState,
  complaintOf,
  FORM_FIELDS,
  heldText,
  isEmptyField,
  isInputOf,
  isInvalid,
  isSecret,
  VALUE_FIELDS,
} from '../page/formFields.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

const MOST_FIELDS = 60

export const listFields = () => all(FORM_FIELDS).slice(0, MOST_FIELDS).map(describeField)

export const listFieldValues = () =>
  all(VALUE_FIELDS)
    .slice(0, MOST_FIELDS)
    .map(field => {
      const value = fieldValue(field)
      const checked = checkedState(field)
      const isWithheld = checked === null && (isSecret(field) || isSensitive(value))
      return {
        ...describeField(field),
        checked,
        redacted: isWithheld,
        value: isWithheld ? '' : cut(value, 200),
      }
    })

export const listFieldErrors = () =>
  all(FORM_FIELDS)
    .map(field => ({ field, empty: isInputOf(field, 'password') ? null : isEmptyField(field) }))
    .filter(({ field, empty }) => isInvalid(field, empty) && !isDisabled(field) && isVisible(field))
    .slice(0, MOST_FIELDS)
    .map(({ field, empty }) => ({
      ...describeField(field),
      empty,
      ...complaintOf(field),
    }))

/** @param {AnyElement} field */
const describeField = field => ({
  ...tagAndRole(field),
  type: attribute(field, 'type'),
  label: cut(labelOf(field, SHORT_FIELD_LABEL), 160),
  required: isRequired(field),
  disabled: isDisabled(field),
  readOnly: isReadOnly(field),
})

/** @param {AnyElement} field */
function fieldValue(field) {
  const checked = checkedState(field)
  if (checked !== null) return checked ? 'checked' : 'unchecked'
  return clean(field.selectedOptions?.[0]?.text) || heldText(field)
}
