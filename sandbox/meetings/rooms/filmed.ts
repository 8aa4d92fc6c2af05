// The extensions of the people of whom there are films. The others borrow one.

export const filmed = ['102', '103', '104', '201', '202', '203'] as const

export const filmFor = (extension: string | undefined, seat: number): string =>
  filmed.find((one) => one === extension) ?? filmed[seat % filmed.length] ?? ''
