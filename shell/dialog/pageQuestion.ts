import { dialog } from '.'

/** A page's `alert` or `confirm`, under the name of its site, so that it can't pass for the application's own. */
export async function askForPage(address: string, type: 'alert' | 'confirm', text: string): Promise<boolean> {
  const site = (URL.canParse(address) && new URL(address).host) || 'This page'
  const buttons = type === 'confirm' ? ['OK', 'Cancel'] : ['OK']
  const question = {
    title: site,
    message: `${site} says`,
    detail: text,
    buttons,
    cancelId: buttons.length - 1,
  }
  // A question that can't be shown is answered with no.
  const answer = await dialog.showMessageBox(question).catch(() => undefined)
  return answer?.response === 0
}
