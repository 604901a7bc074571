import type { SpaceRecord } from '#common/records'

/** A space that is found by its name shows all its identities, any other one those that were found. */
export function filterSpaces(spaces: SpaceRecord[], keyword: string): SpaceRecord[] {
  const wanted = keyword.toLowerCase()
  const isFound = ({ name = '' }: { name?: string }) => name.toLowerCase().includes(wanted)
  return spaces.flatMap(space => {
    if (isFound(space)) return [space]
    const identityList = space.identityList?.filter(isFound)
    return identityList?.length ? [{ ...space, identityList }] : []
  })
}
