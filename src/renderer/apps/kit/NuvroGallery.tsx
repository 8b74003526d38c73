import { useState } from 'react'
import { Button } from '../../ui'
import './kit.css'
import { specimens, WIDE_SPECIMENS } from './specimens'

/** All cards of the kit on one page, with example data. */
export function NuvroGallery() {
  const [round, setRound] = useState(0)
  const shown = Object.entries(specimens)
  return (
    <div className="apps-kit">
      <header>
        <div>
          <h1>Component gallery</h1>
          <p>
            <data value={shown.length}>{shown.length}</data> cards for the moments of work with an agent
          </p>
        </div>
        <Button onClick={() => setRound(round + 1)}>Reset the samples</Button>
      </header>
      <p role="note">These are samples. Try them: nothing here is sent or saved.</p>
      <div key={round}>
        {shown.map(([name, specimen]) => (
          <section key={name} data-specimen={name} data-wide={WIDE_SPECIMENS.includes(name) || undefined}>
            <h2>{name.replace(/[A-Z]/g, capital => ` ${capital.toLowerCase()}`)}</h2>
            <div>{specimen}</div>
          </section>
        ))}
      </div>
    </div>
  )
}
