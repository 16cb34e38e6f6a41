/** Ends a request with an error reply. The client shows the message only when it is Arabic. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code?: string,
  ) {
    super(message)
  }
}

/** 422: what the user sent cannot be accepted as it is. */
export const invalid = (message: string) => new Refusal(422, message)
/** 409: the record has moved on, or its state no longer allows this. */
export const conflict = (message: string) => new Refusal(409, message)
export const forbidden = (message = 'ليست لديك صلاحية لهذه العملية.') => new Refusal(403, message)
export const notFound = (message = 'العنصر المطلوب غير موجود أو تم حذفه.') => new Refusal(404, message)
