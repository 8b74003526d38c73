import type { MindIdea } from '../../../types'

export const MindCard = ({ card }: { card: MindIdea }) => (
  <article className="apps-mind-card" data-mind-card={card.id}>
    <img src={pictureOf(card)} alt={card.labels.join(' → ')} />
    <h2>{card.sentence}</h2>
    <p>{card.thinking.note}</p>
  </article>
)

/** Shown as an image, so that nothing in it can run. As a separate file, it needs the namespace. */
export const pictureOf = ({ svg }: MindIdea): string =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"'))}`
