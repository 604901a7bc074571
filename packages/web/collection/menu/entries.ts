/*
 * Decides which actions the menu of a favourite shows. A table pairs a test on the favourite with
 * the function that carries the action out, and entriesOf keeps the rows whose test passes, in
 * table order. An unreadable favourite gets none.
 */
import { favType } from '#common/constants'
import { isOnlineEditable } from '#common/fileKinds'
import { textOf } from '#common/json'
import { favTypeToContentType } from '#common/messageText'
import type { Favourite } from '../favourite'
import { copy } from './copy'
import { download } from './download'
import { edit } from './edit'
import { forward } from './forward'

interface Entry {
  name: string
  icon: string
  /**
   * Only truthiness counts, so a test may return a content type or a field as it is.
   */
  isOffered: (favourite: Favourite) => unknown
  run: (favourite: Favourite) => Promise<void>
}

const { picture, file, link, text } = favType
/**
 * The kind is a string and favType holds numbers, so they are converted before comparing.
 */
const isOneOf = ({ kind }: Favourite, ...kinds: number[]) => kinds.map(String).includes(kind)
const isSticker = ({ content }: Favourite) => Boolean(content.isSticker)

const isEditable = ({ content }: Favourite) => content.fileEdit && isOnlineEditable(textOf(content.type))

const entries: Entry[] = [
  {
    name: '转发',
    icon: 'icon-talk_forword_normal',
    // A kind without a content type could not be sent as a message.
    isOffered: ({ kind }) => favTypeToContentType(kind),
    run: forward,
  },
  {
    name: '另存为',
    icon: 'icon-save_as',
    isOffered: favourite => isOneOf(favourite, picture, file) && !isSticker(favourite),
    run: favourite => download(favourite, true),
  },
  {
    name: '复制',
    icon: 'icon-talk_copy_nprmal',
    isOffered: favourite =>
      isOneOf(favourite, picture, link, text) &&
      !isSticker(favourite) &&
      !['shareMessage', 'liveMessage'].includes(textOf(favourite.extend.extend_type)),
    run: copy,
  },
  { name: '在线编辑', icon: 'icon-on_line_editing1', isOffered: isEditable, run: edit },
]

/** What can be done with a favourite, besides letting it go. */
export const entriesOf = (favourite: Favourite): Entry[] =>
  favourite.isUnreadable ? [] : entries.filter(({ isOffered }) => isOffered(favourite))
