/**
 * The offline engine's deliberate "no" to a command, in words for the user.
 * Unlike a broken store it is final: the command must not be sent past the engine.
 */
export class Refusal extends Error {
  override name = 'Refusal'
}
