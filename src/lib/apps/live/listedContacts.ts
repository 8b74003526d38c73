import {
  type CrmContact,
  type FitEntry,
  parseFitOutput,
  splitTags,
} from '../../integrations/crm/contactFields'
import { canonicalStatus, type StatusList, statusLabel } from '../../integrations/crm/statuses'
import { textForm } from '../screen/rawValues'

/** A contact with the values that both its row and its own screen show. */
export interface ListedContact {
  contact: CrmContact
  /** Identifies its row and its screen. Unique. */
  key: string
  heading: string
  status: string
  label: string
  tags: string
  fit?: FitEntry
  /** Empty without a fit. */
  score: string
}

export function listContacts(
  contacts: CrmContact[],
  statuses: StatusList,
  ranking: unknown,
): ListedContact[] {
  const fits = parseFitOutput(ranking)
  const fitById = new Map(fits.map(fit => [fit.id, fit]))
  const fitByEmail = new Map(fits.filter(({ email }) => email).map(fit => [fit.email, fit]))
  const keys = new Set<string>()

  return contacts.map((contact, index) => {
    const id = textForm(contact.id)
    const ownKey = `c${id || `idx-${index}`}`
    const key = keys.has(ownKey) ? `c-idx-${index}` : ownKey
    keys.add(key)
    const status = canonicalStatus(contact.status, statuses)
    const fit = fitById.get(id) ?? fitByEmail.get(textForm(contact.email).toLowerCase())
    return {
      contact,
      key,
      heading: textForm(contact.name || contact.email) || `Contact ${id}`,
      status,
      label: statusLabel(status, statuses),
      tags: splitTags(contact.tags).join(', '),
      fit,
      score: fit ? `${Math.round(fit.score * 100) / 100}` : '',
    }
  })
}
