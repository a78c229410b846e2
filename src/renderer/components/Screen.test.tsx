import { expect, test } from "vitest";
import { Screen } from "#ui/components/Screen.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

test("an Enter from before a button had the focus does not press it, but one typed after Tab does", () => {
  const { container } = renderComponent(
    <Screen>
      <button type="button">Give</button>
    </Screen>,
  );
  const button = container.querySelector("button") as HTMLElement;
  const key = (name: string) => new KeyboardEvent("keydown", { key: name, bubbles: true, cancelable: true });
  const secondPress = key("Enter");
  button.focus();
  expect(button.dispatchEvent(secondPress)).toBe(false);
  expect(button.dispatchEvent(key("Enter"))).toBe(true);

  button.blur();
  const [tab, enter] = [key("Tab"), key("Enter")];
  document.body.dispatchEvent(tab);
  button.focus();
  expect(button.dispatchEvent(enter)).toBe(true);
});
