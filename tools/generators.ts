/** Generators of all files that are created from tables and committed. `npm run generate -- NAME` runs one of them. */
const GENERATORS: Record<string, () => Promise<void> | void> = {
  layouts: async () => (await import("./layouts/write")).writeLayouts(),
  models: async () => (await import("./models/write")).writeModels(),
  icons: async () => (await import("./icons/write")).writeIcons(),
  pictures: async () => (await import("./pictures/write")).writePictures(),
  showcase: async () => (await import("./pictures/showcase/write")).writeShowcase(),
};

export {};

const wanted = process.argv.slice(2);
const unknown = wanted.filter((name) => !GENERATORS[name]);
if (unknown.length) {
  console.error(
    `There is no "${unknown.join('", "')}" to generate. Choose from: ${Object.keys(GENERATORS).join(", ")}.`,
  );
  process.exit(1);
}
for (const name of wanted.length ? wanted : Object.keys(GENERATORS)) {
  console.log(`Writing ${name}`);
  await GENERATORS[name]?.();
}
