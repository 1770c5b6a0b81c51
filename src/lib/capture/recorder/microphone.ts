/** Opens the chosen microphone, or the system's own; the browser may ask for permission first. */
export const openMicrophone = (deviceId = 'default'): Promise<MediaStream> =>
	navigator.mediaDevices.getUserMedia({
		audio: deviceId === 'default' ? true : { deviceId: { exact: deviceId } }
	});

export function closeMicrophone(stream: MediaStream | undefined) {
	for (const track of stream?.getTracks() ?? []) track.stop();
}

export const canRecord = (): boolean => !!navigator.mediaDevices && 'MediaRecorder' in window;
