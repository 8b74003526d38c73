/** The dialogs in which the person imports or deletes their passwords. */
import type { BrowserWindow } from '../../../../shell'
import { pluralize } from '../../base/text/pluralize'
import type { PasswordShell } from './passwordShell'
import type { PasswordVault } from './passwordVault'

export async function manageVault(
  dialog: PasswordShell['dialog'],
  vault: PasswordVault,
  window: BrowserWindow,
): Promise<void> {
  const tell = async (message: string, detail?: string) =>
    void (await dialog.showMessageBox(window, { message, detail }))

  async function forget(): Promise<void> {
    const { response } = await dialog.showMessageBox(window, {
      message: 'Forget all passwords imported into Nuvro?',
      detail: 'Your passwords in Chrome stay available.',
      buttons: ['Cancel', 'Forget passwords'],
      defaultId: 0,
      cancelId: 0,
    })
    if (response === 1) await vault.forget()
  }

  async function chooseAndImport(): Promise<void> {
    if (!(await vault.available()))
      return tell(
        'Secure password storage is unavailable. Unlock your system keyring or use the installed Nuvro app.',
      )
    const { filePaths } = await dialog.showOpenDialog(window, {
      title: 'Choose your exported Chrome passwords',
      properties: ['openFile'],
      filters: [{ name: 'Chrome password export', extensions: ['csv'] }],
    })
    if (filePaths.length !== 1) return
    // The error isn't shown, as it may quote the file and its passwords.
    const imported = await vault.importFile(filePaths[0]!).catch(() => undefined)
    if (!imported)
      return tell(
        'Could not import this file.',
        'Choose a Chrome password CSV under 16 MB and make sure your system keyring is unlocked.',
      )
    const { count, skipped } = imported
    const lines = [
      skipped > 0 && `Skipped ${skipped} entries without an HTTPS website or password.`,
      count > 0 && 'Open the site in Nuvro and select Use saved password.',
      'Delete the exported CSV when you are finished. It contains readable passwords.',
    ]
    await tell(
      count > 0 ? `Saved ${pluralize(count, 'account')} in Nuvro.` : 'No passwords were imported.',
      lines.filter(Boolean).join('\n\n'),
    )
  }

  const { response } = await dialog.showMessageBox(window, {
    message: 'Import Chrome passwords',
    detail:
      'In Chrome, open Google Password Manager → Settings → Export passwords. Choose that CSV here. Nuvro saves the passwords encrypted on this computer.',
    buttons: ['Choose CSV…', 'Cancel', ...((await vault.exists()) ? ['Forget imported passwords…'] : [])],
    defaultId: 0,
    cancelId: 1,
  })
  if (response === 0) await chooseAndImport()
  if (response === 2) await forget()
}
