import { type FormFile, MAX_UPLOAD_BYTES } from '../../shared/ipc'
import { KestavApiError } from './errors'

/** A file's content and name as a form takes them. Its type must be one that the server accepts. */
export async function readUpload(file: File, type = file.type): Promise<Omit<FormFile, 'field'>> {
  // The host would refuse it, too, but only with the whole file in memory.
  if (file.size > MAX_UPLOAD_BYTES) throw new KestavApiError('refused')
  return {
    // The host refuses a longer name. Its end tells the kind of file.
    name: file.name.slice(-200),
    type: type as FormFile['type'],
    data: new Uint8Array(await file.arrayBuffer()),
  }
}
