import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ElementContextController, type ElementContextHooks } from "./element-context.ts";
import { createElementLayer } from "./element-layer.ts";
import { createPageSlot, type UnitSlot } from "./page-slot.ts";
import { RenderDispatcher } from "./render-dispatcher.ts";

interface Hit {
  readonly unit: number;
  readonly id: string;
}
interface Context {
  readonly kind: "text" | "element";
  readonly id?: string;
}

let wrapper: HTMLElement;
let slots: Map<number, UnitSlot>;
let selectedText = "";
const onChange = vi.fn();
const hitTest = vi.fn<(...request: unknown[]) => Promise<Hit | undefined>>();
let controller: ElementContextController<UnitSlot, object, Hit, Context>;

beforeEach(() => {
  vi.clearAllMocks();
  selectedText = "";
  wrapper = document.createElement("div");
  document.body.append(wrapper);
  slots = new Map([0, 1].map((unit) => [unit, createSlot(unit)]));
  const shown = {};
  const hooks: ElementContextHooks<UnitSlot, object, Hit, Context> = {
    wrapper,
    scrollHost: wrapper,
    slots: () => slots,
    resource: () => shown,
    textSelectionEnabled: () => true,
    elementSelectionEnabled: () => true,
    textSelected: () => selectedText !== "",
    getContext: () => {
      if (selectedText) return { kind: "text", id: selectedText };
      const element = controller.elementContext;
      return element && { kind: "element", id: element.id };
    },
    hitTest,
    outline: (_resource, unit, element) =>
      unit === element.unit ? { x: 0.25, y: 0.5, width: 0.5, height: 0, rotation: 30 } : undefined,
    onChange,
    reportError: (error) => {
      throw error;
    },
  };
  controller = new ElementContextController(hooks);
  controller.bind(true, false);
});

afterEach(() => {
  controller.destroy();
  wrapper.remove();
});

function createSlot(unit: number): UnitSlot {
  const parts = createPageSlot(wrapper, true, false);
  parts.wrapper.style.cssText = `position:fixed;left:100px;top:${unit * 110}px;width:200px;height:100px`;
  wrapper.append(parts.wrapper);
  return {
    ...parts,
    elementLayer: createElementLayer(parts.wrapper, true),
    commentMargin: undefined,
    commentDecorationLayer: undefined,
    commentGeometry: undefined,
    dispatcher: new RenderDispatcher(parts.canvas, false),
    renderedScale: 1,
  };
}

async function click(clientX: number, clientY: number, target: Element = wrapper): Promise<void> {
  const init = { clientX, clientY, bubbles: true, cancelable: true };
  target.dispatchEvent(new MouseEvent("click", init));
  await Promise.resolve();
  await Promise.resolve();
}

test("a clicked element is outlined on its unit and told once", async () => {
  hitTest.mockResolvedValue({ unit: 1, id: "shape" });
  const { canvas } = slots.get(1)!;
  await click(150, 135, canvas);
  await click(150, 135, canvas);
  expect(hitTest.mock.calls[0]!.slice(1)).toEqual([1, 0.25, 0.25, 200]);
  expect(onChange.mock.calls).toEqual([[{ kind: "element", id: "shape" }]]);
  const outlines = [...slots.values()].map(({ elementLayer }) => elementLayer.childElementCount);
  expect(outlines).toEqual([0, 1]);

  await click(10, 10);
  await click(10, 10);
  expect(onChange.mock.calls.slice(1)).toEqual([[undefined]]);
  expect(slots.get(1)!.elementLayer.childElementCount).toBe(0);
});

test("a later click overtakes a hit test that still runs", async () => {
  const answers: ((hit: Hit) => void)[] = [];
  hitTest.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const { canvas } = slots.get(0)!;
  await click(150, 50, canvas);
  await click(250, 50, canvas);
  answers[1]!({ unit: 0, id: "second" });
  answers[0]!({ unit: 0, id: "first" });
  await expect.poll(() => onChange.mock.calls).toEqual([[{ kind: "element", id: "second" }]]);
  expect(controller.elementContext?.id).toBe("second");
});

test("selected text replaces the element, and a click then looks for none", async () => {
  hitTest.mockResolvedValue({ unit: 0, id: "shape" });
  const { canvas } = slots.get(0)!;
  await click(150, 50, canvas);
  selectedText = "words";
  await click(150, 50, canvas);
  expect(hitTest).toHaveBeenCalledOnce();
  expect(onChange.mock.lastCall).toEqual([{ kind: "text", id: "words" }]);
  expect(controller.elementContext).toBeUndefined();
});
