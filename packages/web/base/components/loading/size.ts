/** CSS lengths; a number counts px. Each kind of indicator takes the measures that it knows. */
export interface LoadingSize {
  width?: string | number
  height?: string | number
  /** Of the circle's dots. */
  dotSize?: string | number
  /** Time of one turn of the circle, "0.8s" for example. */
  speed?: string
}

export const cssLength = (length: string | number | undefined, fallback: string) =>
  typeof length === 'number' ? `${length}px` : length || fallback

export const boxOf = ({ width, height }: LoadingSize, fallback = '30px') => ({
  width: cssLength(width, fallback),
  height: cssLength(height, fallback),
})
