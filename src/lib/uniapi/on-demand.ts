import { late } from '@/runtime/late'

// Whoever chooses, converts or sends files waits for a person or a network anyway.
export const {
  chooseImage,
  chooseVideo,
  chooseAudio,
  chooseFile,
  chooseMedia,
  chooseFileWeb,
  compressImage,
  compressVideo,
  getFileInfo,
  previewImage,
  saveFile,
  reqStoragePermission,
  upload,
} = late(() => import('../later'))
