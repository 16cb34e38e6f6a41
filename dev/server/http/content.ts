/** A reply that is not JSON: a page, a picture, a spreadsheet. */
export class Content {
  constructor(
    readonly type: string,
    readonly body: string | Uint8Array,
  ) {}
}
