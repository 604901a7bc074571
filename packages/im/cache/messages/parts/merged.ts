interface Part<Update> {
  build(update: Update): void
}

/** The part with the update in it: the present one, or else a new one. */
export function merged<Update, Kind extends Part<Update>>(
  kind: new (update: Update) => Kind,
  present: Kind | undefined,
  update: Update,
): Kind {
  if (!present) return new kind(update)
  present.build(update)
  return present
}
