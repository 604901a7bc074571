import { MESSAGE_CONTENT_TYPE } from '#im/client'

const { TEXT, FILE, MERGEFORWARD, SHAREFILE, UNIVERSAL, LOCATION, IMAGE, SMALLVIDEO, AUDO } =
  MESSAGE_CONTENT_TYPE
const withWords = [TEXT, FILE, MERGEFORWARD, SHAREFILE, UNIVERSAL, LOCATION]
const allKinds = [...withWords, IMAGE, SMALLVIDEO, AUDO]

/** The kinds of messages among which a search looks. Those without words are found by sender and day alone. */
export const searchedKinds = (keyword: string): readonly number[] => (keyword ? withWords : allKinds)
