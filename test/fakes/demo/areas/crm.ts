import { crmFolder } from '../../crm/crmFolder'
import type { DemoArea } from '../area'

/** The garden's customers. The contact desk comes with the stand-in backend. */
export const demo: DemoArea = {
  lay({ now, write }) {
    for (const [path, text] of Object.entries(crmFolder(now))) write(`garden/${path}`, text)
  },
}
