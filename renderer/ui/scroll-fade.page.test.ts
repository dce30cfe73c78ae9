/*
 * Checks the fade with real layout: a box 100 pixels high holds content of 300 pixels that opens,
 * scrolls and hides. Measuring waits for a frame, so each state is polled.
 */
import { expect, test } from "vitest";
import "../styles.css";
import { initScrollFade } from "./scroll-fade";

test("a container fades exactly while more content lies below", async () => {
  document.body.innerHTML = `
    <div class="box"><details><summary>More</summary><div class="tall"></div></details></div>`;
  const box = document.querySelector(".box") as HTMLElement;
  const tall = document.querySelector(".tall") as HTMLElement;
  Object.assign(box.style, { height: "100px", overflow: "auto" });
  tall.style.height = "300px";
  initScrollFade(".box");
  const faded = () => expect.poll(() => box.classList.contains("is-scroll-faded"));

  // Lets the first measurement run. Before it the class is missing anyway, and the check would
  // prove nothing.
  await new Promise(requestAnimationFrame);
  await faded().toBe(false);
  (document.querySelector("details") as HTMLDetailsElement).open = true;
  await faded().toBe(true);
  box.scrollTop = box.scrollHeight;
  await faded().toBe(false);
  box.scrollTop = 0;
  await faded().toBe(true);
  // A hidden box has no height and no overflow, so nothing lies below.
  box.hidden = true;
  await faded().toBe(false);

  // The observer must not react to its own class change, or it would measure again at every frame.
  box.hidden = false;
  await faded().toBe(true);
  let frames = 0;
  const request = window.requestAnimationFrame;
  window.requestAnimationFrame = (callback) => {
    frames++;
    return request(callback);
  };
  // Waits with the original function, so that these 12 frames aren't counted.
  for (let frame = 0; frame < 12; frame++) await new Promise(request);
  window.requestAnimationFrame = request;
  expect(frames).toBeLessThan(3);
});
