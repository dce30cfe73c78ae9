/*
 * Checks that each bad snippet yields exactly one fault, and that harmless look-alikes yield none.
 */
import { expect, test } from "vitest";
import { markupFaults } from "./faults";

test.each([
  ['<p style="color: red">', /inline style/],
  ["<P\n  class=a\n  STYLE='top:0'>", /inline style/],
  ['<button title="a > b" onclick="go()">', /event handler: onclick/],
  ['<i id="one"></i><b id=one></b>', /"one" is used twice/],
  ["<script>go()</script>", /script/],
  ["<style>p { top: 0 }</style>", /<style>/],
])("%s is refused", (html, fault) => {
  expect(markupFaults(html)).toEqual([expect.stringMatching(fault)]);
});

test("text and look-alike names pass", () => {
  // The quoted title and the text after the tag contain style= without being attributes, and
  // "data-once" contains "on" but doesn't start with it.
  const html = `<p id="a" data-style="x" title="style='y' onclick='z'">style="x"</p>
    <input data-once hidden><script type="module" src="./app.ts"></script>`;
  expect(markupFaults(html)).toEqual([]);
});
