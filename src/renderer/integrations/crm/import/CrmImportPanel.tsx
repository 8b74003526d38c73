import { X } from 'lucide-react'
import { useReducer, useRef } from 'react'
import { hasText } from '../../../../lib/base/json/fields'
import { Button, IconButton } from '../../../ui'
import type { Desk } from '../model/desk'
import { CsvButton } from './CsvButton'
import { crmImportReducer, importSummary, importTexts, readCrmImportFile } from './crmImport'
import './import.css'

export function CrmImportPanel({ desk, onAdded }: { desk: Desk; onAdded: (summary: string) => void }) {
  const [{ phase, pasted, file, message }, dispatch] = useReducer(crmImportReducer, {
    phase: 'ready',
    pasted: desk.toAdd.text,
  })
  const panel = useRef<HTMLDivElement>(null)
  const texts = [file?.text, pasted].filter(hasText)
  const isWorking = phase === 'working'

  async function choose(chosen: File) {
    dispatch({ type: 'reading' })
    const read = await readCrmImportFile(chosen)
    if (read.ok) dispatch({ type: 'file', file: { name: chosen.name, text: read.text } })
    else dispatch({ type: 'fileRejected', message: read.error })
  }

  async function add() {
    dispatch({ type: 'start' })
    const total = await importTexts(texts, desk.importLeads)
    if (!total.ok) {
      dispatch({ type: 'failed', message: total.error })
      // The panel was closed meanwhile, so the desk shows the error.
      if (!panel.current) desk.warn(total.error)
      return
    }
    const summary = importSummary(total)
    desk.toAdd.text = ''
    dispatch({ type: 'done', message: summary })
    onAdded(summary)
  }

  return (
    <div ref={panel} className="integrations-crm-import">
      <textarea
        aria-label="People to add"
        placeholder="Paste emails, one per line. Name <email> works too."
        rows={6}
        value={pasted}
        disabled={isWorking}
        onChange={({ target }) => {
          desk.toAdd.text = target.value
          dispatch({ type: 'paste', text: target.value })
        }}
      />
      <div>
        <CsvButton disabled={isWorking || phase === 'reading'} onFile={choose} />
        {file && (
          <>
            <span>{file.name}</span>
            <IconButton
              label="Remove file"
              icon={<X />}
              size="small"
              disabled={isWorking}
              onClick={() => dispatch({ type: 'file' })}
            />
          </>
        )}
        <Button
          look="primary"
          busy={isWorking}
          busyLabel="Adding..."
          disabled={phase === 'reading' || texts.length === 0}
          onClick={add}
        >
          Add people
        </Button>
      </div>
      {message && <p role={phase === 'failed' ? 'alert' : 'status'}>{message}</p>}
    </div>
  )
}
