/**
 * Types as a window does that has hung: one waiting key after the other, and nothing else in between. Gives what the field
 * holds then; React throws where each key leaves it another change to make.
 */
export function typeAtOnce(field: HTMLInputElement | HTMLTextAreaElement, text: string): string {
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), "value") ?? {};
  const wasActing = Reflect.get(globalThis, "IS_REACT_ACT_ENVIRONMENT");
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", false);
  for (const key of text) {
    set?.call(field, field.value + key);
    field.dispatchEvent(new InputEvent("input", { bubbles: true, data: key }));
  }
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", wasActing);
  return field.value;
}
