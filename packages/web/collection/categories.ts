import { favType } from '#common/constants'
import { own } from '#common/json'

interface Category {
  name: string
  icon: string
  /** What the service is asked for; "0" is every kind. */
  favType: string | number
}

export const everything = 'all_collection'

/** By the codes that stand in the page's address. */
export const categoryMap: Readonly<Record<string, Category>> = {
  [everything]: { name: '全部收藏', icon: 'icon-nav-collection', favType: '0' },
  voice: { name: '语音', icon: 'icon-microphone', favType: favType.voice },
  picture: { name: '图片', icon: 'icon-picture', favType: favType.picture },
  files: { name: '文件', icon: 'icon-open-file', favType: favType.file },
  link: { name: '链接', icon: 'icon-link', favType: favType.link },
}

export const categoryOf = (code: unknown): Category => own(categoryMap, code) ?? categoryMap[everything]!
