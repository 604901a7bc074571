/*
 * Turns the files that the service lists for a chat into picture records and groups these under
 * headings by time. A record joins the file with what is known of its sender. The grouping does
 * not sort, so the caller has to hand the pictures over newest first.
 */
import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { formatTimestamp } from '#common/dateText'
import type { SharedFile } from '#im/client'
import { readPicture } from '#web/shared/pictures/pictureRecord'
import { personOf } from './hits'

/** A picture that was sent in the chat. */
export interface ChatSearchImage {
  /** The message's; one message may bring several pictures. */
  id: string
  key: string
  /** Where the picture lies. */
  path: string
  attachId: string
  name: string
  type: string
  size?: number
  dateline: number
  creator: string
  creatorName: string
  creatorAvatar: string
}

/**
 * The message id alone would give two pictures of one message the same key, so without an `_id`
 * the attachment or the path is added.
 */
export function keyOf(file: SharedFile): string {
  const { path, attachId } = readPicture(file)
  return textOf(file._id) || `${file.id} ${attachId || path}`
}

/** Nothing for a picture of somebody unknown. */
export function toImage(file: SharedFile): ChatSearchImage | undefined {
  const { id, creator } = file
  const sender = personOf(creator)
  if (!sender) return
  const { path, attachId, name, type } = readPicture(file)
  // The first that is a number other than 0 counts. A missing one becomes NaN and is passed over;
  // when none is left the dateline is 0.
  const times = [file.creationDate, file.modificationDate, file.ts]
  return {
    id,
    key: keyOf(file),
    path: attachId || path,
    attachId,
    name,
    type,
    size: numberIn(file.size),
    dateline: times.map(Number).find(Boolean) ?? 0,
    creator,
    creatorName: sender.name,
    creatorAvatar: textOf(fieldsOf(sender).photo),
  }
}

function weekOf(now: Date): [begin: number, end: number] {
  // Sunday is day 0 and has to count as the sixth day after Monday. For Sunday 1 March 2026 this
  // gives 1 - 6 = -5, which the Date constructor reads as 23 February.
  const monday = now.getDate() - ((now.getDay() + 6) % 7)
  const dayAt = (day: number) => new Date(now.getFullYear(), now.getMonth(), day).getTime()
  return [dayAt(monday), dayAt(monday + 7)]
}

interface Section {
  label: string
  images: ChatSearchImage[]
}

/** Pictures, newest first, by when they were sent: this week, this month, and each month before. */
export function sectionsOf(images: readonly ChatSearchImage[], now = new Date()): Section[] {
  const [begin, end] = weekOf(now)
  const monthOf = (time: number) => formatTimestamp(time, 'yyyy-MM-dd').slice(0, 7)
  const thisMonth = monthOf(now.getTime())
  // A Map keeps the order in which the labels first appear, so the sections come out in the order
  // of the pictures.
  const sections = new Map<string, ChatSearchImage[]>()
  for (const image of images) {
    const { dateline } = image
    const month = monthOf(dateline)
    const isThisWeek = dateline > begin && dateline < end
    const label = isThisWeek ? lang('本周') : month === thisMonth ? lang('本月') : month
    sections.set(label, [...(sections.get(label) ?? []), image])
  }
  return [...sections].map(([label, found]) => ({ label, images: found }))
}
