import { type Component, type FunctionalComponent, type Slots, h } from 'vue'
import type { Fields } from '#common/json'
import OpenApp from '../cards/OpenApp/index.vue'
import AvatarTextWrapper from '../cards/parts/AvatarTextWrapper.vue'
import CardHeader from '../cards/parts/CardHeaderBG.vue'
import List from '../cards/parts/CommonCard.vue'
import DocumentSource from '../cards/parts/DocumentSource.vue'
import GroupAvatar from '../cards/parts/GroupAvatar.vue'
import SmartAction from '../cards/parts/SmartAction.vue'
import SimpleText from '../cards/SimpleText/index.vue'

/** A picture's address, or what draws it. */
type Picture = string | (() => unknown)
const pictureOf = (bgIcon?: Picture) =>
  typeof bgIcon === 'function' ? { bgIcon: undefined, slots: { picture: bgIcon } } : { bgIcon, slots: {} }

const CardHeaderBG: FunctionalComponent<{ bgIcon?: Picture; [more: string]: unknown }> = props => {
  const { slots, ...picture } = pictureOf(props.bgIcon)
  return h(CardHeader as Component, { ...props, ...picture }, slots as Slots)
}
CardHeaderBG.props = ['icon', 'text', 'bgIcon', 'color']

type OfRow = (row: Fields, index: number) => unknown
interface ListProps {
  listItemClick?: (index: number) => void
  /** They draw a part of a row; where nothing comes back, it looks like all others. */
  listBody?: OfRow
  listLeft?: OfRow
  listRight?: OfRow
  iconSelect?: string
  iconUnSelect?: string
  bgIcon?: Picture
  /** Buttons below the rows. */
  SAData?: Fields
  [more: string]: unknown
}

const CommonCard: FunctionalComponent<ListProps> = (props, { slots: given }) => {
  const { listItemClick, listBody, listLeft, listRight, iconSelect, iconUnSelect, SAData, ...more } = props
  const { slots, ...picture } = pictureOf(more.bgIcon)
  const mark = (isTicked: boolean) => {
    const src = isTicked ? iconSelect : iconUnSelect
    return src && h('img', { src, alt: '', width: 18, height: 18 })
  }
  const drawn = {
    ...slots,
    ...(listBody && { row: ({ row, index }: { row: Fields; index: number }) => listBody(row, index) }),
    ...(listRight && { right: ({ row, index }: { row: Fields; index: number }) => listRight(row, index) }),
    left: ({ row, index, isTicked }: { row: Fields; index: number; isTicked: boolean }) =>
      listLeft?.(row, index) ?? mark(isTicked),
    default: given.default,
  }
  return h(
    List as Component,
    { ...more, ...picture, actions: SAData, onPick: listItemClick },
    drawn as unknown as Slots,
  )
}
const ofList =
  'type expandWhen listData listName listItemClick listBody listLeft listRight iconSelect iconUnSelect'
const ofCard = 'icon text color bgIcon SAData rightArrow textHighLight'
CommonCard.props = `${ofList} ${ofCard}`.split(' ')

/** What downloaded cards are made of, so that they look like the page's own. They know its parts by these names. */
export const cardParts = {
  AvatarTextWrapper,
  CardHeaderBG,
  CommonCard,
  DocumentSource,
  GroupAvatar,
  OpenApp,
  SimpleText,
  SmartAction,
}
