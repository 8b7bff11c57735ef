/** A question in a box of the program's own, which the window's page can't press. */
export interface Question {
  title?: string
  message: string
  detail?: string
  /** The last is also the answer when the box is closed. */
  buttons: readonly string[]
  /** The button that Enter presses; the first, if none is given. */
  usual?: number
  warning?: boolean
}

/** Answers the place of the button among the others. */
export async function ask(question: Question): Promise<number> {
  throw new Error(question.message)
}

/** Tells the user something. Settles when he has read it. */
export const tell = (message: string, detail?: string) => ask({ message, detail, buttons: ['OK'] })

// The following answer a path, or an empty text when the user changed his mind.

/** The user may make a new folder. */
export async function chooseFolder(title: string): Promise<string> {
  throw new Error(title)
}

/** Starts in a folder and offers files with an ending, ".json" for one. */
export async function chooseFile(title: string, folder: string, ending: string): Promise<string> {
  throw new Error(title + folder + ending)
}

/** Starts with the path that the new file would have. The user has agreed if there is such a file already. */
export async function chooseNewFile(path: string): Promise<string> {
  throw new Error(path)
}
