/** Lets the user choose a file, where no field on the screen does. Nothing when he changes his mind. */
export const chooseFile = (accept: string) =>
  new Promise<File | undefined>(answer => {
    const input = document.createElement('input')
    Object.assign(input, {
      type: 'file',
      accept,
      onchange: () => answer(input.files?.[0]),
      oncancel: () => answer(undefined),
    })
    input.click()
  })
