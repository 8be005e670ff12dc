import { useEffect, useRef } from 'react'
import { kitElement } from '../../kit/kit-element'

/** Shows a rider's camera picture without sound. Other code plays the voices. */
export function StreamVideo({ stream }: { stream?: MediaStream | null }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    video.current!.srcObject = stream ?? null
  }, [stream])
  return <Picture ref={video} autoPlay playsInline muted disablePictureInPicture />
}

const Picture = kitElement('video')({ position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' })
