/*
 * Lets the writer of a document attach photos, caption them, remove them and choose how many go on
 * a printed page. The handlers change the document that getD gives, and drawPhotos draws the fold
 * from that same document. A photo is known only by its place in the list, which each caption
 * field and button carries along. Adding is the slow step: the pictures are shrunk first and reach
 * the draft together at the end.
 */
import { Refusal } from '../../core/access/access'
import type { Doc } from '../../core/trade/documents'
import { action, FILES, onChange, onClick, onFiles, onInput, VALUE } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { drawButton } from '../../core/ui/list/table'
import { shrink } from '../../core/ui/output/pictures'
import { S } from '../../core/ui/state'
import { type Html, html, pictureOf } from '../../core/values/html'
import { getD } from '../access.view'
import { editorFolds } from './folds.view'

/**
 * readDocFile keeps at most as many photos from a loaded file, by a constant of its own, so the
 * two have to change together.
 */
const MOST = 8
const PER_PAGE = [1, 2, 4, 6, 8, 12]

const photosOf = ({ photos = [] }: Doc) => photos

const addPhotos = action('addPhotos', {}, async (files: File[]) => {
  const { id } = getD()
  // Counted once, before the slow work. With six photos there and five files chosen, the first two
  // are taken and a single fault tells of the limit.
  const room = MOST - photosOf(getD()).length
  const made: Doc['photos'] = []
  const faults = files.length > room ? [`A document has room for ${MOST} photos`] : []
  // One by one: a camera's pictures are large.
  for (const file of files.slice(0, room))
    try {
      // Only the last dot and what follows are cut from the name: "site.v2.jpg" gets the caption
      // "site.v2".
      made.push({ src: await shrink(file, 700, 'image/jpeg', 0.72), caption: file.name.replace(/\.[^.]*$/, '') })
    } catch (error) {
      // A picture that can't be shrunk costs only itself, and the loop goes on with the next.
      faults.push(reason(error))
    }
  // Another document may be open by now.
  if (S.draft?.id === id && S.draft) S.draft.photos = [...photosOf(S.draft), ...made]
  // Refused last, when the pictures that did succeed are already in the draft.
  if (faults.length) throw new Refusal(faults.join(' · '))
})

const setCaption = action('setCaption', {}, (at: number, caption: string) => {
  const photo = photosOf(getD())[at]
  if (photo) photo.caption = caption
})

const delPhoto = action('delPhoto', {}, (at: number) => {
  photosOf(getD()).splice(at, 1)
})

const setPhotoLayout = action('setPhotoLayout', {}, (count: string) => {
  getD().photoLayout = Number(count)
})

function drawPhotos(doc: Doc): Html {
  // A document without a layout, or with one that is no number, counts as 4 per page.
  const chosen = Number(doc.photoLayout) || 4
  return html`
    <div class="row">
      <label class="btn">
        + Add photos
        <input type="file" class="said" id="photoFiles" accept="image/*" multiple ${onFiles(addPhotos, FILES)}>
      </label>
      <select class="low" id="photoLayout" aria-label="Photos per page" ${onChange(setPhotoLayout, VALUE)}>
        ${PER_PAGE.map(count => html`<option value="${count}" ${count === chosen && 'selected'}>${count} per page</option>`)}
      </select>
    </div>
    <div class="photos">
      ${photosOf(doc).map(
        ({ src, caption }, at) => html`
          <figure>
            <img src="${pictureOf(src)}" alt="">
            <figcaption class="row">
              <input id="photo${at}" dir="auto" aria-label="Caption" value="${caption}" ${onInput(setCaption, at, VALUE)}>
              ${drawButton('Remove photo', 'x', onClick(delPhoto, at))}
            </figcaption>
          </figure>`,
      )}
    </div>`
}

export function install() {
  editorFolds.push({
    key: 'ph',
    title: 'Photo attachments',
    says: doc => (photosOf(doc).length ? [String(photosOf(doc).length), 'printed on extra pages'] : []),
    hint: 'printed on extra pages',
    draw: drawPhotos,
  })
}
