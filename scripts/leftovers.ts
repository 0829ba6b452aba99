import { beforeEach, onTestFinished } from "vitest";

// Test files share one page: whoever leaves something behind fails, not the test that stumbles over it later.
function findLeftovers(): void {
  const left = [...[...document.body.children].map((element) => element.outerHTML), ...Object.keys(localStorage)];
  document.body.replaceChildren();
  localStorage.clear();
  if (left.length > 0) throw new Error(`left behind in the page's body or storage: ${left.join(", ")}`);
}
beforeEach(() => onTestFinished(findLeftovers)); // what a test itself does when it has finished comes before
