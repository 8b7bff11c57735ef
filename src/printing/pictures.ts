/** A picture that may stand on a paper: it brings its own data, so that printing calls no other computer. */
export const pictureOf = (source: unknown): string =>
  typeof source === 'string' && /^data:image\/[a-z.+-]+[;,]/i.test(source) ? source : ''
