import { type Component, shallowReactive } from 'vue'
import type { ListedApp, ListedCategory } from '#web/shared/applications/appCache'

/** A card of the grid. The last one adds others, and stays where it is. */
export interface CardRecord extends Partial<ListedApp> {
  id: string
  /** Its slot, from 1; a drag changes it. */
  positionNum: number
  componentData: Component
  commonAppArr?: ListedApp[]
  tabsArr?: ListedCategory[]
  sceneType?: string
}

export const addCardId = 'addCommon'

export interface CardGrid {
  colNum: number
  cardOutsideWidth: number
  cardOutsideHeight: number
}

export const placeOf = (slot: number, { colNum, cardOutsideWidth, cardOutsideHeight }: CardGrid) => ({
  left: ((slot - 1) % colNum) * cardOutsideWidth,
  top: (Math.ceil(slot / colNum) - 1) * cardOutsideHeight,
})

/** The slot under a dragged card's corner, among so many; nothing outside, and nothing for the last one. */
export function slotAt(left: number, top: number, count: number, grid: CardGrid): number | undefined {
  const column = Math.round(left / grid.cardOutsideWidth) + 1
  const row = Math.round(top / grid.cardOutsideHeight)
  if (row < 0 || column < 1 || column > grid.colNum) return undefined
  const slot = column + row * grid.colNum
  return slot < count ? slot : undefined
}

/** Puts a card into another slot; those between move up. */
export function moveCard(cards: CardRecord[], moved: CardRecord, to: number) {
  const from = moved.positionNum
  for (const card of cards) {
    const slot = card.positionNum
    if (from < slot && slot <= to) card.positionNum--
    else if (to <= slot && slot < from) card.positionNum++
  }
  moved.positionNum = to
}

interface Faces {
  manage: Component
  add: Component
}

/** One card for each application, and the one that adds others. */
export function cardsOf(
  apps: ListedApp[],
  { manage, add }: Faces,
  more: Pick<CardRecord, 'tabsArr' | 'sceneType'>,
): CardRecord[] {
  const cards: CardRecord[] = apps.map((app, index) => ({
    ...app,
    id: `card${app.id || app.serviceCode}`,
    positionNum: index + 1,
    componentData: manage,
  }))
  const last = {
    id: addCardId,
    name: '',
    positionNum: apps.length + 1,
    componentData: add,
    commonAppArr: apps,
  }
  return [...cards, { ...last, ...more }].map(card => shallowReactive(card))
}
