import { FolderStatus, TransferState } from '#common/transfer'

const { COMPLETE, PART_COMPLETE } = FolderStatus

/** What the transfer list calls its rows, as conditions. */
export const isTop = "(pid IS NULL OR pid = '')"
export const isFinished = `(state = '${TransferState.COMPLETE}' OR folderStatus IN (${COMPLETE}, ${PART_COMPLETE}))`
export const isUnfinished = `ifnull(state, '') <> '${TransferState.COMPLETE}'`
export const isActive = `(${isUnfinished} AND folderStatus IS NOT ${COMPLETE})`
/** Such a folder stays while some of its children are still to come. */
export const isNoPartFolder = `folderStatus IS NOT ${PART_COMPLETE}`

/** The latest first. */
export const finishedOrder = 'ORDER BY ifnull(finishTime, 0) DESC, id DESC'

/** "WITH" for a table `tree` of the rows that `roots` selects, and all below them, by their `fileId`. */
export const treesOf = (roots: string) => `WITH RECURSIVE tree(fileId) AS (
  SELECT * FROM (${roots})
  UNION SELECT child.fileId FROM tree JOIN fileTransfer child ON child.pid = tree.fileId AND child.pid <> '')`
