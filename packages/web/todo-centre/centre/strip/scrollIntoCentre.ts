type Box = Pick<HTMLElement, 'clientWidth' | 'scrollLeft' | 'scrollTo'>
type Item = Pick<HTMLElement, 'offsetLeft' | 'offsetWidth'>

/** Brings an entry of a strip into its middle, unless it is in view with some room beside it. */
export function scrollIntoCentre(container: Box, { offsetLeft: left, offsetWidth: width }: Item): void {
  const { clientWidth, scrollLeft } = container
  const roomAfter = scrollLeft + clientWidth - (left + width)
  if (left - 80 >= scrollLeft && roomAfter >= 100) return
  container.scrollTo({ left: left - (clientWidth - width) / 2, behavior: 'smooth' })
}
