/*
 * Looks up the document behind a favourite and opens it for editing.
 */
import { pageActions } from '#common/pageActions'
import type { Favourite } from '../favourite'
import { documentOf } from '../document'

export const edit = async (favourite: Favourite): Promise<void> =>
  pageActions.openOnlineEdit(await documentOf(favourite))
