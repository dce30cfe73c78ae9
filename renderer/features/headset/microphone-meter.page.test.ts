/*
 * Tests the microphone meter in a browser, with made-up microphones. `plugMicrophones` replaces
 * the browser's device functions, so it is called before the test is started; it records the
 * constraints that were asked for and the tracks that were opened. `openMicrophone` then opens the
 * section and adds shortcuts for the button and its texts. The tests follow a recording-free run
 * from the click to the released track, including a late permission and refusals.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openHeadset } from "./test/open-headset";

/** Plugs in microphones that hear a constant pressure, so the mean is that value. */
function plugMicrophones(...labels: string[]) {
  const context = new AudioContext();
  // The root mean square of a constant 0.1 is 0.1. The meter multiplies it by 380, hence the 38%
  // in the tests.
  const source = new ConstantSourceNode(context, { offset: 0.1 });
  source.start();
  const open: MediaStreamTrack[] = [];
  const asked: MediaTrackConstraints[] = [];
  const devices = labels.map((label, at) => ({ kind: "audioinput", label, deviceId: `device ${at}` }));

  vi.spyOn(navigator.mediaDevices, "enumerateDevices").mockResolvedValue(devices as MediaDeviceInfo[]);
  const getUserMedia = vi.spyOn(navigator.mediaDevices, "getUserMedia");
  getUserMedia.mockImplementation(async ({ audio } = {}) => {
    const wanted = audio as MediaTrackConstraints;
    asked.push(wanted);
    await context.resume(); // the page was silent until the first click
    const { exact } = (wanted.deviceId ?? {}) as ConstrainDOMStringParameters;
    // A request without an exact id gets the first microphone, which thus plays the browser's
    // default.
    const device = devices.find(({ deviceId }) => deviceId === exact) ?? devices[0];
    const microphone = new MediaStreamAudioDestinationNode(context);
    source.connect(microphone);
    const [track] = microphone.stream.getAudioTracks() as [MediaStreamTrack];
    // A track's `label` is a read-only getter on the prototype, so assigning to it wouldn't work.
    // An own property covers it.
    Object.defineProperty(track, "label", { value: device?.label });
    track.getSettings = () => ({ deviceId: device?.deviceId });
    open.push(track);
    return microphone.stream;
  });
  onTestFinished(async () => {
    vi.restoreAllMocks();
    await context.close();
  });
  return {
    asked,
    getUserMedia,
    // A stopped track is "ended", so this lists the microphones that are still open.
    listening: () => open.filter(({ readyState }) => readyState === "live").map(({ label }) => label),
  };
}

async function openMicrophone() {
  const opened = await openHeadset("microphone");
  const { dom } = opened;
  return {
    ...opened,
    shown: () => [dom.ovCordaMicLevel.textContent, dom.ovCordaMicButton.textContent],
    press: () => userEvent.click(page.elementLocator(dom.ovCordaMicButton)),
  };
}

test("the meter uses the headset's own microphone, without processing", async () => {
  // The webcam comes first and is therefore opened first. The meter has to close it and open the
  // headset's microphone instead.
  const { asked, listening } = plugMicrophones("Webcam", "Microphone (USB Advanced Audio Device)");
  const { controller, dom, press, shown, status } = await openMicrophone();
  await press();
  await expect.poll(shown).toEqual(["38%", "Stop test"]);
  expect(dom.ovCordaMicMeter.style.getPropertyValue("--mic-level")).toBe("38%");
  expect(dom.ovCordaMicDevice.textContent).toBe("Microphone (USB Advanced Audio Device)");
  expect(listening()).toEqual(["Microphone (USB Advanced Audio Device)"]);
  // The last request is the one for the headset by its id. It must repeat the settings for raw
  // sound.
  expect(asked.at(-1)).toMatchObject({
    echoCancellation: false,
    noiseSuppression: false,
    autoGainControl: false,
  });

  await press();
  expect([...shown(), status()]).toEqual(["0%", "Test microphone", "Microphone test stopped"]);
  expect(listening()).toEqual([]);
  await press();
  await expect.poll(shown).toEqual(["38%", "Stop test"]);
  // Hiding the page stops the test at once, so nothing is polled here.
  controller.setVisible(false);
  expect([shown()[0], listening()]).toEqual(["0%", []]);
});

test("the microphone stays closed if the user leaves the page while the browser asks for permission", async () => {
  const { getUserMedia, listening } = plugMicrophones("OV Corda");
  // Keeps the working implementation, because the next one replaces it and calls it after the
  // wait.
  const open = getUserMedia.getMockImplementation();
  let allow = () => {};
  getUserMedia.mockImplementation(async (wanted) => {
    await new Promise<void>((resolve) => {
      allow = resolve;
    });
    return open?.(wanted) as Promise<MediaStream>;
  });
  const { controller, dom, press, shown } = await openMicrophone();
  await press();
  expect(dom.ovCordaMicButton.disabled).toBe(true);
  controller.setVisible(false);
  // The permission comes after the page was hidden, so a stream does open and has to be stopped
  // again.
  allow();
  // The button is enabled last, after the late stream was stopped. From then on the result is
  // final.
  await expect.poll(() => dom.ovCordaMicButton.disabled).toBe(false);
  expect([shown(), listening()]).toEqual([["0%", "Test microphone"], []]);
});

test.each([
  ["NotAllowedError", "Permission denied", "Microphone permission was not granted"],
  ["NotFoundError", "Requested device not found", "No microphone was found. Connect one and try again."],
])("after a %s the page says why there is no test", async (name, message, reason) => {
  const { getUserMedia } = plugMicrophones("OV Corda");
  getUserMedia.mockRejectedValue(new DOMException(message, name));
  const { press, status, dom, state } = await openMicrophone();
  await press();
  await expect.poll(status).toBe(reason);
  // The status line is only read out by screen readers.
  expect(state.log[0]).toMatchObject({ message: "Microphone not tested", detail: status() });
  expect(dom.ovCordaMicButton.disabled).toBe(false);
});
