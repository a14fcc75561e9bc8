/** The key code of whatever an input method keeps for itself, which may be a key with Ctrl, too. */
export const TAKEN_BY_INPUT_METHOD = 229;
