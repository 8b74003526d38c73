import { Upload } from 'lucide-react'
import { useRef } from 'react'
import { Button, type ButtonProps } from '../../../ui'

export function CsvButton({ onFile, ...button }: ButtonProps & { onFile: (file: File) => void }) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button icon={<Upload />} {...button} onClick={() => input.current?.click()}>
        Upload a CSV
      </Button>
      <input
        ref={input}
        type="file"
        accept=".csv,text/csv"
        hidden
        onChange={({ target }) => {
          const file = target.files?.[0]
          // Otherwise, choosing the same file again would do nothing.
          target.value = ''
          if (file) onFile(file)
        }}
      />
    </>
  )
}
