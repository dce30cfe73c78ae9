/** Adds code to a shader, after one of the library's own stages. */
export function after(shader: string, stage: string, code: string): string {
  const include = `#include <${stage}>`;
  if (!shader.includes(include)) throw new Error(`The shader has no stage ${stage}.`);
  return shader.replace(include, `${include}\n${code}`);
}
