import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'

const open = pageActionsAtWork()

const KEY = `sk-${'a'.repeat(12)}`

test.each([
  {
    summary: 'tables',
    html: `<table><caption>Sizes</caption><thead><tr>${'<th>H'.repeat(10)}</thead><tr><td>S<td><td>${KEY}</table>
      <table></table><div role="grid"><div role="row"><div role="gridcell">One</div></div></div>`,
    said: 'Found 2 browser table summaries. First table Sizes: 2 rows by 10 columns.',
    copied: [
      'Tables (2 shown):',
      'Table 1: Sizes (2 rows x 10 columns)',
      'Headers: H | H | H | H | H | H',
      'Row 1: H | H | H | H | H | H',
      'Row 2: S | [redacted]',
      'Table 3 (1 rows x 1 columns)',
      'Row 1: One',
      'Redacted cells: 1',
    ],
    none: 'Could not read browser page tables: no_browser_tables.',
  },
  {
    summary: 'images',
    html: `<img src="a.png?signature=1" alt="Logo" hidden><img src="a.png#2" alt="Again"><img src="data:,">
      <svg aria-label="Token chart" width="30" height="20"></svg>`,
    said: 'Found 2 browser image summaries. First image: Logo.',
    copied: [
      'Images (2 shown):',
      '1. Logo - https://shop.example/a.png',
      '2. [redacted] (30x20)',
      'Redacted image fields: 1',
    ],
    none: 'Could not read browser page images: no_browser_images.',
  },
  {
    summary: 'links',
    html: '<a href="/">Home</a><a href="/">Start</a><a href="mailto:a@b"></a>',
    said: 'Found 2 browser page links. First link: Home.',
    copied: ['Links (2 shown):', '1. Home - https://shop.example/', '2. mailto:a@b'],
    none: 'No page links found.',
  },
  {
    summary: 'headings',
    html: '<h1>Top</h1><h2></h2><h4 hidden>Deep</h4>',
    said: 'Found 2 browser page headings. First heading: Top.',
    copied: ['Headings (2 shown):', 'H1: Top', '      H4: Deep'],
    none: 'No page headings found.',
  },
  {
    summary: 'controls',
    html: `<input type="checkbox" role="switch" disabled><button type="button">Go</button><p contenteditable="true">${KEY}</p>`,
    said: 'Found 3 browser page controls. First control: switch.',
    copied: [
      'Controls (3 shown):',
      '1. input/checkbox/role=switch: (unlabeled) [disabled]',
      '2. button: Go',
      '3. p: [redacted]',
    ],
    none: 'No page controls found.',
  },
  {
    summary: 'form',
    html: `<label>Secret <input type="password" value="hunter2" required></label><input type="hidden" name="credit card" value="4111">
      <select name="size"><option value="1">Small</select><input type="checkbox" checked disabled readonly>
      <textarea name="note">Emptied</textarea><p role="switch"></p>
      <label hidden>Key <textarea>${KEY}</textarea></label><script>document.querySelector('textarea').value = ''</script>`,
    said: 'Found 7 browser form fields. 1 required. First field: Secret.',
    copied: [
      'Form fields (6 shown):',
      '1. input/password: Secret = [redacted]',
      '2. input/hidden: credit card = [redacted]',
      '3. select: size = Small',
      '4. input/checkbox: (unlabeled) = checked [disabled, readonly]',
      '5. textarea: note = (empty)',
      '6. textarea: Key = [redacted]',
    ],
    none: 'No browser form fields found.',
  },
  {
    summary: 'form_errors',
    html: `<input name="pin" type="password" required><input required disabled><input required hidden><input value="fine">
      <input type="radio" name="size" required checked><input type="radio" name="size" required>
      <input name="city" aria-required="true"><input name="zip" value="1"><script>document.querySelector('[name=zip]').setCustomValidity('Too short')</script>`,
    said: 'Found 3 browser form validation issues. First issue: pin.',
    copied: [
      'Form validation:',
      '1. input/password: pin - Invalid field [required, password redacted, valueMissing]',
      '2. input: city - Invalid field [required, empty]',
      '3. input: zip - Too short [customError]',
    ],
  },
])('the $summary summary is said and copied', async ({ summary, html, said, copied, none }) => {
  const { act, clipboard, page } = await open(html)
  const kind = `browser_${summary}_summary`
  const answers = [await act(kind), await act(`copy_${kind}`)]
  const text = ['URL: https://shop.example/start', ...copied].join('\n')
  expect([answers[0]!.message, clipboard.text]).toEqual([said, text])
  expect(answers[1]!.observed).toMatchObject({ characterCount: text.length })
  expect(JSON.stringify(answers)).not.toMatch(/hunter2|sk-a/)

  await page.setContent('')
  expect((await act(`copy_${kind}`)).error).toBe(none)
})

test('a form without a fault is a success', async () => {
  const { act, clipboard } = await open('<input>')
  expect(await act('browser_form_errors_summary')).toMatchObject({
    ok: true,
    message: 'No invalid browser form fields found.',
  })
  expect((await act('copy_browser_form_errors_summary')).message).toBe(
    'Copied browser form validation summary.',
  )
  expect(clipboard.text).toMatch(/Form validation:\nNo invalid browser form fields found\.$/)
})
