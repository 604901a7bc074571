// Two have changed the same text: what each of them wrote comes together, line by line.
{
  /** Beyond it lines are paired by their order: nobody waits minutes for his text. */
  const mostCompared = 25_000_000

  /** Pairs of equal lines, in the order of both texts, and as many as there are. */
  function equalLines(one, other) {
    const shorter = Math.min(one.length, other.length)
    let start = 0
    while (start < shorter && one[start] === other[start]) start++
    let end = 0
    while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end++
    const pairs = Array.from({ length: start }, (_, at) => [at, at])
    const [height, width] = [one.length - start - end, other.length - start - end]
    if (height * width <= mostCompared) {
      const isEqual = (row, column) => one[start + row] === other[start + column]
      const counts = Array.from({ length: height + 1 }, () => new Uint32Array(width + 1))
      for (let row = height - 1; row >= 0; row--)
        for (let column = width - 1; column >= 0; column--)
          counts[row][column] = isEqual(row, column)
            ? counts[row + 1][column + 1] + 1
            : Math.max(counts[row + 1][column], counts[row][column + 1])
      for (let [row, column] = [0, 0]; row < height && column < width;)
        if (isEqual(row, column)) pairs.push([start + row++, start + column++])
        else if (counts[row + 1][column] >= counts[row][column + 1]) row++
        else column++
    }
    for (; end; end--) pairs.push([one.length - end, other.length - end])
    return pairs
  }

  /** For each line that was given what stands there now, and was added behind it. The first place is before them all. */
  function byPlace(given, written) {
    const places = Array.from({ length: given.length + 1 }, () => [])
    let [place, line] = [0, 0]
    for (const [known, at] of [...equalLines(given, written), [given.length, written.length]]) {
      for (; line < at; line++) places[(place = Math.min(place + 1, known))].push(written[line])
      if (known < given.length) places[(place = known + 1)].push(written[line++])
    }
    return places
  }

  const isSame = (one, other) => one.length === other.length && one.every((line, at) => line === other[at])

  /** Whoever changed a line alone is right, and what was added stays. Where both changed it, both lines stand there. */
  function mergePlace(known, mine, theirs) {
    if (isSame(mine, known) || isSame(mine, theirs)) return { lines: theirs }
    const hasKept = side => isSame(side.slice(0, known.length), known)
    const added = (side, other) => side.slice(known.length).filter(line => !other.includes(line))
    if (hasKept(mine)) return { lines: [...theirs, ...added(mine, theirs)] }
    if (hasKept(theirs)) return { lines: [...mine, ...added(theirs, mine)] }
    const own = mine.filter(line => line.trim() && !theirs.includes(line))
    return { lines: [...theirs, ...own], isDouble: theirs.length > 0 && own.length > 0 }
  }

  /**
   * The lines with the changes of both, each with the number of the line of `theirs` that it is or follows. Where
   * nobody knows what was `given`, it is what both have.
   */
  function mergeLines(given, mine, theirs) {
    const known = given ?? equalLines(mine, theirs).map(([at]) => mine[at])
    const [own, others] = [byPlace(known, mine), byPlace(known, theirs)]
    let from = 0
    return others.flatMap((there, place) => {
      const { lines, isDouble = false } = mergePlace(known.slice(place - 1, place), own[place], there)
      const last = Math.max(0, from + there.length - 1)
      const merged = lines.map((text, index) => ({ text, at: Math.min(from + index, last), isDouble }))
      from += there.length
      return merged
    })
  }

  Object.assign(globalThis, { mergeLines })
}
