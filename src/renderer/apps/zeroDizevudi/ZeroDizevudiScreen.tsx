import { useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { SectionLoading, usePoll } from '../../ui'
import { CampaignBoard } from './board/CampaignBoard'
import { CampaignList } from './board/CampaignList'
import type { Conversation } from './dialogue/conversations'
import { DialogueBox } from './dialogue/DialogueBox'
import { idleMenu } from './dialogue/idleMenu'
import { campaignStatusLine } from './dialogue/statusLine'
import { LabPicture } from './lab/LabPicture'
import { labScene } from './lab/labScene'
import { useLab } from './model/lab'
import './zeroDizevudi.css'

// Not more often, as each read starts the tool, and the list starts it once per campaign.
const WORKING_MS = 2000
const RESTING_MS = 15_000
const LIST_MS = 60_000

export function ZeroDizevudiScreen() {
  const lab = useLab()
  const { campaigns, dialogue } = lab
  const state = useStore(campaigns.state)
  const { line, turn } = useStore(dialogue.state)
  const { status, rows, selectedId, display, roster } = state
  const { view } = display
  const scene = useMemo(() => labScene(view?.campaign, view?.working, view?.activity), [view])
  const title = (view ?? rows?.find(({ id }) => id === selectedId))?.campaign?.title
  const isLoading = status?.ok !== false && !view && !display.message && rows?.length !== 0
  const box = useRef<HTMLDivElement>(null)
  const turnCards = useRef<HTMLElement>(null)

  useEffect(() => void campaigns.open(), [campaigns])
  usePoll(() => selectedId && campaigns.poll(), view?.working ? WORKING_MS : RESTING_MS)
  usePoll(() => status?.ok && campaigns.readList(), LIST_MS)

  const showTurn = () => turnCards.current?.querySelector<HTMLElement>('form :is(input, button)')?.focus()
  const showBox = () => box.current?.scrollIntoView({ block: 'nearest' })

  function converse(conversation: Conversation): void {
    lab.converse(conversation)
    showBox()
  }

  function startNew(): void {
    lab.newCampaign()
    showBox()
  }

  // The layout depends on the list.
  if (isLoading && !rows) return <SectionLoading />
  return (
    <div className="apps-zero" data-zero-dizevudi="">
      {!!rows?.length && (
        <CampaignList rows={rows} selectedId={selectedId} onSelect={lab.select} onNew={startNew} />
      )}
      <div className="apps-zero-stage">
        <header>
          <h2>{title ?? (rows?.length ? '\u00a0' : 'Give a team one goal.')}</h2>
          {rows?.length === 0 && (
            <small>They work in missions until its test passes, the money runs out, or they need you.</small>
          )}
          {display.message && (
            <p className="apps-zero-error" role="alert">
              {display.message}
            </p>
          )}
        </header>
        <LabPicture scene={scene} />
        <div ref={box}>
          <DialogueBox
            key={turn}
            line={line ?? campaignStatusLine(status, view)}
            onAnswer={dialogue.answer}
            idleMenu={line ? undefined : idleMenu(lab, state, showTurn)}
          />
        </div>
      </div>
      {isLoading && <SectionLoading />}
      {view && (
        <CampaignBoard
          key={view.id}
          view={view}
          roster={roster}
          campaigns={campaigns}
          onConverse={converse}
          turnRef={turnCards}
        />
      )}
    </div>
  )
}
