import { isRobot } from '#common/ids'
import { logger } from '#common/logger'
import type { AvatarMember } from './avatarCache'

/** The fill behind the initials, and their colour. */
export interface AvatarColors {
  backgroundColor: string
  nameColor: string
}

const palettes: readonly [AvatarColors, ...AvatarColors[]] = [
  { backgroundColor: '#F2D0B6', nameColor: '#A81E00' },
  { backgroundColor: '#C7D4E8', nameColor: '#021F50' },
  { backgroundColor: '#C8ECED', nameColor: '#255E5E' },
  { backgroundColor: '#DBE1D5', nameColor: '#303E20' },
  { backgroundColor: '#F8EACD', nameColor: '#705106' },
  { backgroundColor: '#D6D4E8', nameColor: '#2A2457' },
]

const themeColors: AvatarColors = { backgroundColor: 'var(--plet-color-primary)', nameColor: '#fff' }

/** The same name has the same colours everywhere. `themed` is the store's avatar colour mode. */
export function getAvatarColors(name?: unknown, themed: unknown = false): AvatarColors {
  if (themed) return themeColors
  if (name && typeof name !== 'string') logger.info({ message: '生成颜色失败', extra: { name } })
  const first = typeof name === 'string' && name ? name.charCodeAt(0) : 0
  return palettes[first % palettes.length] ?? palettes[0]
}

/** The corners of an avatar so many px wide. */
export const getAvatarRadius = (width = 0) => Math.round(0.15 * width)

/** The size of the initials in an avatar so many px wide. */
export function getAvatarTextSize(width?: number) {
  if (typeof width !== 'number' || !(width < 88)) return 12
  return width <= 24 ? 8 : 13 * (1 + (width - 40) / 40)
}

/** The end of a Chinese name, the start of any other. */
export function initials(name?: string | null, length = 2) {
  if (!name) return ''
  const cut = /[\u4e00-\u9fa5]/.test(name) ? name.slice(-length) : name.slice(0, length)
  // half of a character outside the basic plane would be drawn as a box
  return cut.replace(/\p{Surrogate}/gu, '').trim()
}

/** Addresses of the pictures that the service gives to people without a photo. */
const isDefaultPhoto = (address: string) => address.includes('default_avatar') && /\.(jpg|png)$/.test(address)

/** A person's photo as it is to be loaded; '' for none. */
export function photoAddress(address?: string | null, { original = false } = {}) {
  if (!address || isDefaultPhoto(address)) return ''
  return original ? address.replace(/\.thumb\.jpg$/, '') : address
}

/** The same for lists, which load the small picture that the service makes of each photo. */
export function thumbnailAddress(address?: string | null, { original = false } = {}) {
  const photo = photoAddress(address)
  if (!photo || photo.endsWith('middle.jpg')) return photo
  const full = photo.replace(/\.thumb\.jpg$/, '')
  return original ? full : `${full}.thumb.jpg`
}

/** The address of the picture that a group has before anybody chose one. */
export const isDefaultGroupPhoto = (address: string) => /default_?group/i.test(address)

/** The first members who are people: a group's avatar shows no more. */
export const firstPeople = (members: readonly AvatarMember[] = []) =>
  members.filter(({ id }) => !isRobot(id)).slice(0, 4)

/** A contact that nobody has looked up yet bears its id as name, which makes no initials. */
export const knownName = (name = '', id = '') => (name === id ? '' : name)
