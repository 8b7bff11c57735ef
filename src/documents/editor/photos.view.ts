import { Refusal } from '../../core/access/access'
import { type Html, html, pictureOf } from '../../core/html'
import type { Doc } from '../../core/trade/documents'
import { action, FILES, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { icon } from '../../core/ui/icons'
import { shrink } from '../../core/ui/output/pictures'
import { S } from '../../core/ui/state'
import { editorFolds } from './folds.view'

const MOST = 8
const PER_PAGE = [1, 2, 4, 6, 8, 12]

const photosOf = ({ photos = [] }: Doc) => photos

const addPhotos = action('addPhotos', {}, async (files: File[]) => {
  const id = S.draft?.id
  const room = MOST - (S.draft?.photos?.length ?? 0)
  const made: Doc['photos'] = []
  const faults = files.length > room ? [`A document has room for ${MOST} photos`] : []
  // One by one: a camera's pictures are large.
  for (const file of files.slice(0, room))
    try {
      made.push({ src: await shrink(file, 700, 'image/jpeg', 0.72), caption: file.name.replace(/\.[^.]*$/, '') })
    } catch (error) {
      faults.push(reason(error))
    }
  // Another document may be open by now.
  if (S.draft?.id === id && S.draft) S.draft.photos = [...photosOf(S.draft), ...made]
  if (faults.length) throw new Refusal(faults.join(' · '))
})

const setCaption = action('setCaption', {}, (at: number, caption: string) => {
  const photo = S.draft?.photos?.[at]
  if (photo) photo.caption = caption
})

const delPhoto = action('delPhoto', {}, (at: number) => {
  S.draft?.photos?.splice(at, 1)
})

const setPhotoLayout = action('setPhotoLayout', {}, (count: string) => {
  if (S.draft) S.draft.photoLayout = Number(count)
})

const drawPhotos = (doc: Doc): Html => html`
  <div class="row">
    <label class="btn">+ Add photos<input type="file" class="said" id="photoFiles" accept="image/*" multiple ${onChange(addPhotos, FILES)}></label>
    <select class="low" id="photoLayout" aria-label="Photos per page" ${onChange(setPhotoLayout, VALUE)}>
      ${PER_PAGE.map(count => html`<option value="${count}" ${count === (Number(doc.photoLayout) || 4) && 'selected'}>${count} per page</option>`)}
    </select>
  </div>
  <div class="photos">
    ${photosOf(doc).map(
      ({ src, caption }, at) => html`
        <figure>
          <img src="${pictureOf(src)}" alt="">
          <figcaption class="row">
            <input id="photo${at}" dir="auto" aria-label="Caption" value="${caption}" ${onInput(setCaption, at, VALUE)}>
            <button class="btn quiet icon" title="Remove photo" ${onClick(delPhoto, at)}>${icon('x')}<span class="said">Remove photo</span></button>
          </figcaption>
        </figure>`,
    )}
  </div>`

export function install() {
  editorFolds.push({
    key: 'ph',
    title: 'Photo attachments',
    says: doc => (photosOf(doc).length ? `${photosOf(doc).length} · printed on extra pages` : ''),
    hint: 'printed on extra pages',
    draw: drawPhotos,
  })
}
